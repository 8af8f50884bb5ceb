/** The password of every account of the demo site. It protects nothing: the site lives in memory, for trying the app. */
export const demoPassword = 'quenlark-demo';

/** Accounts to log in with, and what each is there to show. */
export const demoAccounts = {
    student: { username: 'student', about: 'a learner in most courses' },
    teacher: { username: 'teacher', about: 'teaches these courses, sees hidden things' },
    collector: { username: 'collector', about: 'is in 400 courses, two of them with 300 and 1,000 activities' },
    newpassword: { username: 'newpassword', about: 'must change the password first' },
    nopolicy: { username: 'nopolicy', about: 'has not agreed to the site policy' },
    halfway: { username: 'halfway', about: 'has not filled in a required profile field' },
    unconfirmed: { username: 'unconfirmed', about: 'has not confirmed the e-mail address' },
} as const;

export type DemoAccount = keyof typeof demoAccounts;
