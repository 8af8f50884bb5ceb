/** What is known of an extension. */
export interface MimetypeExtension {
    /** The mimetype. */
    type: string;
    /** The name of its icon. */
    icon?: string;
    groups?: string[];
    /** The word for this kind of file, under which its description is found. */
    string?: string;
}

/**
 * The types that the app knows, one a line: mimetype, icon, groups, kind, extensions. The main extension of a mimetype comes
 * first. It is compiled in, since the names of stored files depend on it from the first moment on.
 */
const lines = `
application/pdf|pdf|document|pdf|pdf
application/epub+zip|epub|document|epub|epub
application/vnd.amazon.ebook|epub|document|ebook|azw
application/x-mobipocket-ebook|epub|document|ebook|mobi prc
application/msword|document|document|document|doc dot
application/vnd.openxmlformats-officedocument.wordprocessingml.document|document|document|document|docx
application/vnd.openxmlformats-officedocument.wordprocessingml.template|document||document|dotx
application/vnd.ms-word.document.macroEnabled.12|document||document|docm
application/vnd.ms-word.template.macroEnabled.12|document||document|dotm
application/rtf|text|document|document|rtf
application/vnd.oasis.opendocument.text|writer|document|document|odt
application/vnd.oasis.opendocument.text-template|writer||document|ott
application/vnd.oasis.opendocument.text-web|writer||document|oth
application/vnd.oasis.opendocument.text-master|writer||document|odm
application/vnd.sun.xml.writer|writer||document|sxw
application/vnd.sun.xml.writer.global|writer||document|sxg
application/vnd.sun.xml.writer.template|writer||document|stw
application/vnd.apple.pages|document|document|document|pages
application/vnd.google-apps.document|document|document|document|gdoc
application/x-abiword|document|document|document|abw
application/x-tex|sourcecode|document|text|tex latex
application/postscript|eps||image|ps ai eps
application/vnd.ms-excel|spreadsheet|spreadsheet|spreadsheet|xls xlt xla xlw
application/vnd.openxmlformats-officedocument.spreadsheetml.sheet|spreadsheet|spreadsheet|spreadsheet|xlsx
application/vnd.openxmlformats-officedocument.spreadsheetml.template|spreadsheet||spreadsheet|xltx
application/vnd.ms-excel.sheet.macroEnabled.12|spreadsheet|spreadsheet|spreadsheet|xlsm
application/vnd.ms-excel.template.macroEnabled.12|spreadsheet||spreadsheet|xltm
application/vnd.ms-excel.addin.macroEnabled.12|spreadsheet||spreadsheet|xlam
application/vnd.ms-excel.sheet.binary.macroEnabled.12|spreadsheet||spreadsheet|xlsb
application/vnd.oasis.opendocument.spreadsheet|calc|spreadsheet|spreadsheet|ods
application/vnd.oasis.opendocument.spreadsheet-template|calc||spreadsheet|ots
application/vnd.sun.xml.calc|calc||spreadsheet|sxc
application/vnd.sun.xml.calc.template|calc||spreadsheet|stc
application/vnd.apple.numbers|spreadsheet|spreadsheet|spreadsheet|numbers
application/vnd.google-apps.spreadsheet|spreadsheet|spreadsheet|spreadsheet|gsheet
text/csv|spreadsheet|spreadsheet|spreadsheet|csv
text/tab-separated-values|spreadsheet|spreadsheet|spreadsheet|tsv
application/vnd.ms-powerpoint|powerpoint|presentation|presentation|ppt pot pps
application/vnd.openxmlformats-officedocument.presentationml.presentation|powerpoint|presentation|presentation|pptx
application/vnd.openxmlformats-officedocument.presentationml.slideshow|powerpoint|presentation|presentation|ppsx
application/vnd.openxmlformats-officedocument.presentationml.template|powerpoint||presentation|potx
application/vnd.ms-powerpoint.presentation.macroEnabled.12|powerpoint||presentation|pptm
application/vnd.ms-powerpoint.template.macroEnabled.12|powerpoint||presentation|potm
application/vnd.ms-powerpoint.addin.macroEnabled.12|powerpoint||presentation|ppam
application/vnd.ms-powerpoint.slideshow.macroEnabled.12|powerpoint||presentation|ppsm
application/vnd.oasis.opendocument.presentation|impress|presentation|presentation|odp
application/vnd.oasis.opendocument.presentation-template|impress||presentation|otp
application/vnd.sun.xml.impress|impress||presentation|sxi
application/vnd.sun.xml.impress.template|impress||presentation|sti
application/vnd.apple.keynote|powerpoint|presentation|presentation|key
application/vnd.google-apps.presentation|powerpoint|presentation|presentation|gslides
application/x-mspublisher|publisher|presentation|document|pub
application/vnd.oasis.opendocument.graphics|draw||image|odg
application/vnd.oasis.opendocument.graphics-template|draw||image|otg
application/vnd.sun.xml.draw|draw||image|sxd
application/vnd.sun.xml.draw.template|draw||image|std
application/vnd.google-apps.drawing|draw||image|gdraw
application/vnd.oasis.opendocument.chart|chart|||odc
application/vnd.oasis.opendocument.formula|math|||odf
application/vnd.sun.xml.math|math|||sxm
application/vnd.oasis.opendocument.database|base|||odb
application/vnd.oasis.opendocument.image|image|||odi
application/vnd.ms-access|database|||mdb accdb
application/vnd.sqlite3|database|||sqlite sqlite3 db
application/vnd.visio|draw|||vsd vsdx
application/vnd.brelvo.backup|brelvo||archive|mbz
application/zip|archive|archive|archive|zip
application/gzip|archive|archive|archive|gz tgz gzip
application/x-tar|archive|archive|archive|tar
application/x-bzip2|archive|archive|archive|bz2
application/x-7z-compressed|archive|archive|archive|7z
application/x-xz|archive|archive|archive|xz
application/vnd.rar|archive|archive|archive|rar
application/x-stuffit|archive|archive|archive|sit
application/mac-binhex40|archive|archive|archive|hqx
application/java-archive|archive||archive|jar
application/zip.h5p|h5p||archive|h5p
application/vnd.android.package-archive|archive|||apk
application/x-apple-diskimage|archive|||dmg
application/x-iso9660-image|archive|||iso
application/x-debian-package|archive|||deb
application/x-rpm|archive|||rpm
image/jpeg|jpeg|image web_image optimised_image|image|jpg jpeg jpe jfif
image/png|png|image web_image optimised_image|image|png
image/gif|gif|image web_image optimised_image|image|gif
image/webp|image|image web_image optimised_image|image|webp
image/avif|image|image web_image|image|avif
image/svg+xml|image|image web_image|image|svg svgz
image/x-icon|image|image web_image|image|ico
image/bmp|bmp|image web_image|image|bmp
image/apng|image|image web_image|image|apng
image/heic|image|image|image|heic
image/heif|image|image|image|heif
image/tiff|tiff|image|image|tif tiff
image/vnd.adobe.photoshop|psd|image|image|psd
image/x-xcf|image|image|image|xcf
image/x-pict|image|image|image|pct pict pic
image/x-portable-anymap|image|image|image|pnm
image/x-portable-pixmap|image|image|image|ppm
image/x-portable-graymap|image|image|image|pgm
image/x-portable-bitmap|image|image|image|pbm
image/cmu-raster|image|image|image|ras
audio/mpeg|mp3|audio html_audio web_audio|audio|mp3 mpga mp2
audio/mp4|audio|audio html_audio web_audio|audio|m4a
audio/aac|audio|audio html_audio web_audio|audio|aac
audio/ogg|audio|audio html_audio web_audio|audio|ogg oga opus
audio/wav|wav|audio html_audio web_audio|audio|wav
audio/flac|audio|audio html_audio web_audio|audio|flac
audio/webm|audio|audio html_audio web_audio|audio|weba
audio/x-aiff|audio|audio|audio|aif aiff aifc
audio/x-ms-wma|audio|audio|audio|wma
audio/basic|audio|audio|audio|au snd
audio/midi|audio|audio|audio|mid midi kar
audio/amr|audio|audio|audio|amr
audio/x-mpegurl|audio|audio|audio|m3u
audio/x-pn-realaudio|audio|audio|audio|ra ram
video/mp4|mpeg|video html_video web_video|video|mp4 mp4v mpg4
video/x-m4v|mpeg|video html_video web_video|video|m4v
video/webm|video|video html_video web_video|video|webm
video/ogg|video|video html_video web_video|video|ogv
video/quicktime|quicktime|video html_video web_video|video|mov qt
video/mpeg|mpeg|video|video|mpg mpeg mpe m1v m2v
video/x-msvideo|avi|video|video|avi
video/x-ms-wmv|wmv|video|video|wmv
video/x-ms-asf|wmv|video|video|asf asx
video/x-matroska|video|video|video|mkv
video/x-flv|flash|video|video|flv f4v
video/3gpp|video|video|video|3gp
video/3gpp2|video|video|video|3g2
video/x-dv|quicktime|video|video|dv dif
video/mp2t|video|video|video|m2ts mts
application/vnd.apple.mpegurl|video|media_source|video|m3u8
application/dash+xml|video|media_source|video|mpd
application/vnd.rn-realmedia|video|video|video|rm rmvb
application/x-shockwave-flash|flash|video|video|swf cct
text/vtt|text|html_track|text|vtt
application/x-subrip|text|html_track|text|srt
text/plain|text||text|txt text log asc ini conf
text/markdown|text||text|md markdown
text/richtext|text||text|rtx
text/calendar|text||text|ics
text/vcard|text||text|vcf
text/html|html|web_file|html|html htm shtml
application/xhtml+xml|html|web_file|html|xhtml
text/css|sourcecode|web_file|sourcecode|css
text/javascript|sourcecode|web_file|sourcecode|js mjs
application/json|sourcecode||sourcecode|json map
application/xml|markup||markup|xml xsd dtd rdf rss atom
application/xslt+xml|markup||markup|xsl xslt
application/mathml+xml|math||markup|mml mathml
application/vnd.ims.imsccv1p1|archive||archive|imscc
application/x-php|sourcecode||sourcecode|php phps
text/x-python|sourcecode||sourcecode|py
text/x-java-source|sourcecode||sourcecode|java
text/x-csrc|sourcecode||sourcecode|c h
text/x-c++src|sourcecode||sourcecode|cpp cc hpp
text/x-csharp|sourcecode||sourcecode|cs
text/x-sql|sourcecode||sourcecode|sql
text/x-shellscript|sourcecode||sourcecode|sh
text/x-yaml|sourcecode||sourcecode|yaml yml
text/x-asm|sourcecode||sourcecode|asm
text/x-applescript|sourcecode||sourcecode|applescript
application/typescript|sourcecode||sourcecode|ts tsx jsx
application/x-ruby|sourcecode||sourcecode|rb
application/x-r|sourcecode||sourcecode|r
application/x-matlab|sourcecode||sourcecode|m
application/x-ipynb+json|sourcecode||sourcecode|ipynb
application/wasm||||wasm
font/woff2||||woff2
font/woff||||woff
font/ttf||||ttf
font/otf||||otf
application/vnd.ms-fontobject||||eot
application/vnd.geogebra.file|math||geogebra|ggb
application/vnd.geogebra.slides|math||geogebra|ggs
application/x-isf|isf|||isf
application/octet-stream|unknown|||bin exe dll dmp class lha lzh
application/vnd.google-earth.kml+xml|unknown|||kml
application/vnd.google-earth.kmz|unknown|||kmz
model/gltf-binary|unknown|||glb
model/stl|unknown|||stl
message/rfc822|text||text|eml
`;

/** Other names under which servers send these types. */
const otherNames: Record<string, string> = {
    'application/csv': 'text/csv',
    'application/h5p': 'application/zip.h5p',
    'application/javascript': 'text/javascript',
    'application/x-gzip': 'application/gzip',
    'application/x-javascript': 'text/javascript',
    'application/x-latex': 'application/x-tex',
    'application/x-rar-compressed': 'application/vnd.rar',
    'application/x-xml': 'application/xml',
    'application/x-zip-compressed': 'application/zip',
    'audio/mp3': 'audio/mpeg',
    'audio/wave': 'audio/wav',
    'audio/x-m4a': 'audio/mp4',
    'audio/x-wav': 'audio/wav',
    'image/jpg': 'image/jpeg',
    'image/pjpeg': 'image/jpeg',
    'image/vnd.microsoft.icon': 'image/x-icon',
    'image/x-ms-bmp': 'image/bmp',
    'image/x-png': 'image/png',
    'text/rtf': 'application/rtf',
    'text/xml': 'application/xml',
    'video/avi': 'video/x-msvideo',
    'video/x-mp4': 'video/mp4',
};

export const extToMime: Record<string, MimetypeExtension> = {};
export const mimeToExt: Record<string, string[]> = {};

for (const line of lines.trim().split('\n')) {
    const [type, icon, groups, word, extensions] = line.split('|');
    mimeToExt[type] = extensions.split(' ');
    for (const extension of mimeToExt[type]) {
        extToMime[extension] ??= {
            type,
            ...(icon && { icon }),
            ...(groups && { groups: groups.split(' ') }),
            ...(word && { string: word }),
        };
    }
}

for (const [name, type] of Object.entries(otherNames)) {
    mimeToExt[name] = mimeToExt[type];
}
