const app = (category: string, slug: string, name: string, description: string) => ({
  slug,
  name,
  description,
  category,
  is_no_auth: false,
  skills: [] as string[],
  supports_multiple_accounts: true,
})

/** The outside apps that the local service offers to connect. */
export const apps = [
  app(
    'Calendar and mail',
    'googlecalendar',
    'Google Calendar',
    'See your agenda, and know when to record a meeting.',
  ),
  app(
    'Calendar and mail',
    'microsoft-outlook-calendar',
    'Outlook Calendar',
    'See your agenda, and know when to record a meeting.',
  ),
  app('Calendar and mail', 'gmail', 'Gmail', 'Read, sort and draft e-mail.'),
  app('Calendar and mail', 'outlook', 'Outlook', 'Read, sort and draft e-mail.'),
  app('Documents', 'googledrive', 'Google Drive', 'Find, read and store files.'),
  app('Documents', 'googledocs', 'Google Docs', 'Write and edit documents.'),
  app('Documents', 'googlesheets', 'Google Sheets', 'Read and fill in tables.'),
  app('Documents', 'notion', 'Notion', 'Search and write pages.'),
  app('Teamwork', 'slack', 'Slack', 'Read channels and post updates.'),
  app('Teamwork', 'linear', 'Linear', 'Create and follow issues.'),
  app('Teamwork', 'github', 'GitHub', 'Follow issues and pull requests.'),
  app('Teamwork', 'asana', 'Asana', 'Create and follow tasks.'),
  app('Customers', 'hubspot', 'HubSpot', 'Look up and update contacts and deals.'),
  app('Customers', 'stripe', 'Stripe', 'Look up payments and invoices.'),
]
