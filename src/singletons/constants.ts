/** Values that several features share. Texts that end up in a database must never change. */
export class CoreConstants {
    static readonly SECONDS_MINUTE = 60;
    static readonly SECONDS_HOUR = 3600;
    static readonly SECONDS_DAY = 86400;
    static readonly SECONDS_WEEK = 604800;
    static readonly SECONDS_YEAR = 31536000;

    /** From these sizes in bytes on, a download asks first: on a limited network, and on Wi-Fi. */
    static readonly DOWNLOAD_THRESHOLD = 10 * 1024 * 1024;
    static readonly WIFI_DOWNLOAD_THRESHOLD = 100 * 1024 * 1024;
    /** What a download must leave free on the device. */
    static readonly MINIMUM_FREE_SPACE = 10 * 1024 * 1024;
    /** Below this, the free space that iOS reports is worth checking. */
    static readonly IOS_FREE_SPACE_THRESHOLD = 500 * 1024 * 1024;

    /** An error equal to this text is never shown. */
    static readonly DONT_SHOW_ERROR = 'dont-show-this-error';
    /** The site id of a page that belongs to no account. */
    static readonly NO_SITE_ID = 'no-site';

    // Names of settings in the app's configuration table.
    static readonly SETTINGS_RICH_TEXT_EDITOR = 'rich_text_editor';
    static readonly SETTINGS_NOTIFICATION_SOUND = 'notification_sound';
    static readonly SETTINGS_SYNC_ONLY_ON_WIFI = 'sync_only_on_wifi';
    static readonly SETTINGS_DEBUG_DISPLAY = 'debug_display';
    static readonly SETTINGS_SEND_ON_ENTER = 'send_on_enter';
    static readonly SETTINGS_FONT_SIZE = 'font_size';
    static readonly SETTINGS_COLOR_SCHEME = 'color_scheme';
    static readonly SETTINGS_ANALYTICS_ENABLED = 'analytics_enabled';
    static readonly LOGIN_LAUNCH_DATA = 'login_launch_data';

    /** How long a request may take, in milliseconds. */
    static readonly WS_TIMEOUT = 30000;
    /** How the functions of the site's extended service begin. */
    static readonly WS_PREFIX = 'local_mobile_';

    // What a site answers as its type of login.
    static readonly LOGIN_SSO_CODE = 2;
    static readonly LOGIN_SSO_INAPP_CODE = 3;

    // Statuses of packages and files.
    static readonly DOWNLOADED = 'downloaded';
    static readonly DOWNLOADING = 'downloading';
    static readonly NOT_DOWNLOADED = 'not_downloaded';
    static readonly OUTDATED = 'outdated';
    static readonly NOT_DOWNLOADABLE = 'not_downloadable';

    // How a site wants the file or address of an activity to be shown.
    static readonly RESOURCELIB_DISPLAY_AUTO = 0;
    static readonly RESOURCELIB_DISPLAY_EMBED = 1;
    static readonly RESOURCELIB_DISPLAY_FRAME = 2;
    static readonly RESOURCELIB_DISPLAY_DOWNLOAD = 4;
    static readonly RESOURCELIB_DISPLAY_OPEN = 5;
    static readonly RESOURCELIB_DISPLAY_POPUP = 6;

    // What an activity module may support.
    static readonly FEATURE_GRADE_HAS_GRADE = 'grade_has_grade';
    static readonly FEATURE_GRADE_OUTCOMES = 'grade_outcomes';
    static readonly FEATURE_ADVANCED_GRADING = 'advanced_grading';
    static readonly FEATURE_CONTROLS_GRADE_VISIBILITY = 'controls_grade_visibility';
    static readonly FEATURE_PLAGIARISM = 'plagiarism';
    static readonly FEATURE_COMPLETION_TRACKS_VIEWS = 'completion_tracks_views';
    static readonly FEATURE_COMPLETION_HAS_RULES = 'completion_has_rules';
    static readonly FEATURE_IDNUMBER = 'idnumber';
    static readonly FEATURE_GROUPS = 'groups';
    static readonly FEATURE_GROUPINGS = 'groupings';
    static readonly FEATURE_MOD_ARCHETYPE = 'mod_archetype';
    static readonly FEATURE_MOD_INTRO = 'mod_intro';
    static readonly FEATURE_MODEDIT_DEFAULT_COMPLETION = 'modedit_default_completion';
    static readonly FEATURE_COMMENT = 'comment';
    static readonly FEATURE_RATE = 'rate';
    static readonly FEATURE_BACKUP_BRELVO2 = 'backup_brelvo2';
    static readonly FEATURE_SHOW_DESCRIPTION = 'show_description';
    static readonly FEATURE_USES_QUESTIONS = 'uses_questions';

    static readonly MOD_ARCHETYPE_OTHER = 0;
    static readonly MOD_ARCHETYPE_RESOURCE = 1;
}

export type CorePackageStatus =
    | typeof CoreConstants.DOWNLOADED
    | typeof CoreConstants.DOWNLOADING
    | typeof CoreConstants.NOT_DOWNLOADED
    | typeof CoreConstants.OUTDATED
    | typeof CoreConstants.NOT_DOWNLOADABLE;
