/* Types shared by a host, the library and its modules: status codes and plain records.
 *
 * Every field has a fixed width. Records that files or modules store byte for byte carry a size check;
 * records that hold pointers have the natural 64-bit layout and are never written as they lie in memory.
 * Coordinates are pixels; rectangles exclude their right and bottom edges.
 */
#ifndef ZOVTYPES_H
#define ZOVTYPES_H

#include <stdint.h>
#ifndef __cplusplus
#include <uchar.h>
#endif

#define QV_EXPORT __attribute__((visibility("default")))
#ifdef __cplusplus
#define ZOVAPI extern "C" QV_EXPORT
#define ZOV_STATIC_ASSERT(condition, text) static_assert(condition, text)
#else
#define ZOVAPI extern QV_EXPORT
#define ZOV_STATIC_ASSERT(condition, text) _Static_assert(condition, text)
#endif

/* ---- status codes ---- */

#ifdef __cplusplus
enum tagZOVERR : uint32_t
#else
enum tagZOVERR
#endif
{
    ZOV_OK = 0,

    /* files */
    ZOV_FILE_TELL = 2,         /* the position could not be read */
    ZOV_FILE_READ = 3,
    ZOV_FILE_WRITE = 4,
    ZOV_FILE_ACCESS = 5,       /* access denied; not a memory file */
    ZOV_FILE_NO_TEMP_NAME = 7,
    ZOV_FILE_OPEN = 8,         /* cannot be opened, or no file handle left */
    ZOV_FILE_NOT_FOUND = 9,
    ZOV_FILE_SEEK = 10,
    ZOV_FILE_MODE = 11,
    ZOV_FILE_NO_MEMORY = 13,
    ZOV_FILE_DISK_FULL = 14,
    ZOV_FILE_NO_MATCH = 18,

    /* memory and pointers */
    ZOV_NO_MEMORY = 64,
    ZOV_NULL_POINTER = 65,

    /* characters and code sets */
    ZOV_CHR_UNKNOWN = 128,
    ZOV_CHR_ARGUMENT = 129,
    ZOV_CHR_END = 130,         /* index past the end of a list */
    ZOV_CHR_SET_FILE = 131,
    ZOV_CHR_BUFFER = 132,
    ZOV_CHR_NO_EQUIVALENT = 133,
    ZOV_CHR_FILTERED = 134,

    /* the API's state and arguments */
    ZOV_ALREADY_INIT = 193,    /* also: a guarded call before the start */
    ZOV_NOT_INIT = 194,
    ZOV_INIT_WARNING = 195,    /* started, but a module is missing */
    ZOV_STOPPED = 196,         /* the host's callback asked to stop */
    ZOV_ABORTED = 197,         /* the host ended the recognition; the letters read so far are kept */
    ZOV_MODULE_NOT_FOUND = 198,
    ZOV_MODULE_LOAD = 199,
    ZOV_ENTRY_MISSING = 200,
    ZOV_NO_OUTPUT = 202,       /* text output is not started */
    ZOV_NOT_LOADED = 203,      /* the outside library for this function is not loaded */
    ZOV_ALREADY_OPEN = 204,    /* page engine: no dot-matrix support */
    ZOV_FAULT = 205,           /* an exception was caught inside a guarded call */
    ZOV_UNKNOWN_KEY = 207,
    ZOV_REFUSED_VALUE = 208,
    ZOV_PARAMETER = 211,
    ZOV_BUSY = 212,
    ZOV_TIMEOUT = 214,

    ZOV_SCANNER = 256,

    /* image files */
    ZOV_IMF_OPEN = 512,
    ZOV_IMF_READ = 512,        /* cannot be read, or ends too early */
    ZOV_IMF_WRITE = 513,
    ZOV_IMF_NO_FILE = 515,     /* cannot be opened or created */
    ZOV_IMF_CLOSE = 516,
    ZOV_IMF_TYPE = 517,        /* no reader or writer for this type */
    ZOV_IMF_SIZE = 518,        /* out of memory, or a page too large to hold */
    ZOV_IMF_UNSUPPORTED = 519,
    ZOV_IMF_TAG = 520,         /* a TIFF page lacks a tag that it needs */
    ZOV_IMF_LINE = 521,        /* an image line could not be read */
    ZOV_IMF_NO_PAGES = 522,
    ZOV_IMF_PAGE = 523,        /* page number out of range; 524 in TIFF files */
    ZOV_IMF_FORMAT = 524,      /* damaged file; the format cannot hold the image */
    ZOV_IMF_EXISTS = 527,      /* the file exists and appending is off */
    ZOV_IMF_NOT_EMPTY = 528,

    /* images */
    ZOV_IMG_SOURCE = 768,
    ZOV_IMG_WORK_MEMORY = 769,
    ZOV_IMG_RECT = 770,        /* rectangle not inside the image */
    ZOV_IMG_RESOLUTION = 771,
    ZOV_IMG_NONE = 772,
    ZOV_IMG_COMPRESSED = 773,
    ZOV_IMG_NO_BITMAP = 774,
    ZOV_IMG_DEPTH = 775,
    ZOV_IMG_HANDLE = 777,
    ZOV_IMG_LOCKED = 779,
    ZOV_IMG_NOTHING_FOUND = 780,  /* a quiet result, not an error */
    ZOV_IMG_DIMENSIONS = 781,

    /* recognition and zones */
    ZOV_OCR_NO_TEXT = 1025,
    ZOV_OCR_STOPPED = 1026,    /* a page ended early; the letters read so far are kept */
    ZOV_OCR_NO_ZONES = 1027,
    ZOV_OCR_ZONE_INDEX = 1029,
    ZOV_OCR_ZONE_INSERT = 1032,

    /* barcodes */
    ZOV_BAR_NOTHING_READ = 1794,
    ZOV_BAR_UNREADABLE = 1795,

    /* spelling and user dictionaries */
    ZOV_SPELL_NO_DICTIONARY = 2304,
    ZOV_SPELL_NO_USER_DICTIONARY = 2305,
    ZOV_SPELL_OPEN = 2306,
    ZOV_SPELL_READ = 2307,
    ZOV_SPELL_WRITE = 2308,
    ZOV_SPELL_CHARACTER = 2309,
    ZOV_SPELL_ENGINE = 2310,
    ZOV_SPELL_NOT_FOUND = 2312,
    ZOV_SPELL_HANDLE = 2313,
    ZOV_SPELL_NO_MORE = 2314,  /* the end of a list */
    ZOV_SPELL_MODULE = 2315,   /* a spell module cannot be loaded or refuses to start */
    ZOV_SPELL_WORD_PRESENT = 2316,
    ZOV_SPELL_WORD_REFUSED = 2318,
    ZOV_SPELL_SECTION = 2319,
    ZOV_SPELL_PATTERN = 2320,  /* a pattern that cannot be understood */

    /* documents */
    ZOV_TXT_NOT_STARTED = 2560,
    ZOV_TXT_NO_MORE = 2561,
    ZOV_TXT_NO_CONVERTER = 2562,
    ZOV_TXT_UNAVAILABLE = 2563, /* no such format here, or no page to convert */
    ZOV_TXT_RESULT_FILE = 2564, /* damaged */
    ZOV_TXT_ENTRIES = 2571,    /* the format's module, or a program that it needs, is missing */
    ZOV_TXT_START = 2572,
    ZOV_TXT_PICTURE = 2575,    /* a warning: the document exists, a picture is missing */
    ZOV_TXT_CONVERTER = 2688,  /* and up: the converter's own result */
    ZOV_TXT_REPLACE = 2691     /* an older document cannot be replaced */
};
#ifdef __cplusplus
typedef enum tagZOVERR ZOVERR;
#else
typedef uint32_t ZOVERR; /* C gives an enum no fixed width */
#endif

/* ---- geometry and images ---- */

typedef struct tagPOINT { int32_t x, y; } POINT;
typedef struct tagSIZE { int32_t cx, cy; } SIZE;
typedef struct tagRECT { int32_t left, top, right, bottom; } RECT;

/* An image handle. It is checked against the images that exist, never by reading what it points to. */
typedef struct tagZOVIMGSTRUCT *HIMG;

/* Four bytes handled as one word. */
typedef uint32_t ZOV_COLOR;

/* A bitmap in the caller's memory, and the page header of the image-file functions. 1 bit: a set bit is black, bit 7 of a
 * byte is the leftmost pixel; 4 and 8 bits: grey from 0, black; 24 bits: red, green, blue, or as ZovSetImgFormat says. */
typedef struct tagIMAGE {
    uint8_t *bits;
    int32_t width, height;
    int32_t bytesPerLine;
    int32_t xres, yres; /* dots per inch */
    uint16_t bitsPerPixel;
} tagIMAGE;
typedef struct tagIMAGE IMF_HEADER;

typedef struct tagIMG_INFO {
    int32_t width, height;
    int32_t xres, yres;
    int32_t bytesPerLine;
    uint16_t bitsPerPixel;
} IMG_INFO;

/* A ruling line; horizontal ones have x1 <= x2, vertical ones y1 <= y2. */
typedef struct tagZOVLINE {
    int32_t x1, y1, x2, y2;
    uint32_t reserved1;
    uint16_t thickness;
    uint16_t reserved2;
} tagZOVLINE;
ZOV_STATIC_ASSERT(sizeof(tagZOVLINE) == 24, "ruling line");

typedef struct tagZOVBOX {
    RECT rect;
    tagZOVLINE left, top, right, bottom;
} tagZOVBOX;
ZOV_STATIC_ASSERT(sizeof(tagZOVBOX) == 112, "box of ruling lines");

/* Enumerations of the image settings. */
enum IMG_SOURCE { IMG_SOURCE_SCANNER = 0, IMG_SOURCE_FILE = 1, IMG_SOURCE_MEMORY = 2 };
enum IMG_CONVERSION {
    IMG_CONV_AUTO = 0, IMG_CONV_SET = 1, IMG_CONV_NO = 2, IMG_CONV_GLOBAL = 3, IMG_CONV_GRAY = 4
};
enum IMG_RESENH { IMG_RESENH_NO = 0, IMG_RESENH_YES = 1, IMG_RESENH_AUTO = 2 };
enum IMG_INVERT { IMG_INVERT_NO = 0, IMG_INVERT_YES = 1, IMG_INVERT_AUTO = 2 };
enum IMG_DESKEW { IMG_DESKEW_AUTO = 0, IMG_DESKEW_NO = 1, IMG_DESKEW_SET = 2 };
enum IMG_ROTATE {
    IMG_ROTATE_AUTO = 0, IMG_ROTATE_NO = 1, IMG_ROTATE_RIGHT = 2, IMG_ROTATE_DOWN = 3, IMG_ROTATE_LEFT = 4
};
enum IMG_LINEORDER { IMG_LINEORDER_TOPDOWN = 0, IMG_LINEORDER_BOTTOMUP = 1 };
enum IMG_STRETCHMODE {
    IMG_STRETCH_DELETE = 0, IMG_STRETCH_OR = 1, IMG_STRETCH_AND = 2, IMG_STRETCH_GRAY = 3
};
enum IMG_RGBORDER { IMG_RGBORDER_RGB = 0, IMG_RGBORDER_BGR = 1 };

/* Save formats of image files. */
enum tagIMF_FORMAT {
    FF_TIFNO = 0, FF_TIFPB = 1, FF_TIFHU = 2, FF_TIFG31 = 3, FF_TIFG32 = 4, FF_TIFG4 = 5, FF_TIFLZW = 6,
    FF_PCX = 7, FF_DCX = 8, FF_SIMPLE = 9, FF_BMP_NO = 10, FF_BMP_RLE8 = 11, FF_BMP_RLE4 = 12,
    FF_AWD = 13, FF_JPG_SUPERB = 14, FF_JPG_GOOD = 15, FF_JPG_LOW = 16, FF_KUM = 17, FF_PNG = 18,
    FF_VEDN = 19, FF_GIF = 20, FF_ORB1 = 21, FF_ORB2 = 22, FF_ORB3 = 23, FF_PDF = 24 /* read only */, FF_TIFJPG = 25,
    FF_KEEP = 26 /* page copies only: the source page's own compression */
};

/* ---- progress ---- */

typedef struct tagPROGRESSMONITOR {
    uint32_t process; /* 0 loading and saving, 2 preparing, 3 finding zones, 4 and 5 reading, 6 checking words, 7 to 9
                         writing a document, 11 waiting for the scanner */
    uint32_t percent;
    uint32_t spare1, spare2;
    uint32_t textLength; /* bytes */
    char16_t *text;
} PROGRESSMONITOR, *LPPROGRESSMONITOR;

/* Host callbacks: 0 goes on, anything else (ZOV_STOPPED) stops the work. */
typedef ZOVERR (*LPCALLBACKFN)(PROGRESSMONITOR *);
typedef ZOVERR (*LPCALLBACKFN2)(PROGRESSMONITOR *, void *context);

/* ---- characters and languages ---- */

enum { ZOV_LANGUAGES = 114 }; /* languages are numbered 0 to 113; -1 none, -2 automatic */
typedef uint32_t LANG_ENA[ZOV_LANGUAGES];

/* The common ones; ChrGetLanguageInfo (chr.h) names them all. */
enum ZOV_LANGUAGE {
    LANG_ENGLISH = 0, LANG_GERMAN = 1, LANG_FRENCH = 2, LANG_DUTCH = 3, LANG_NORWEGIAN = 4, LANG_SWEDISH = 5,
    LANG_FINNISH = 6, LANG_DANISH = 7, LANG_ICELANDIC = 8, LANG_PORTUGUESE = 9, LANG_SPANISH = 10, LANG_CATALAN = 11,
    LANG_ITALIAN = 12, LANG_MALTESE = 13, LANG_GREEK = 14, LANG_POLISH = 15, LANG_CZECH = 16, LANG_SLOVAK = 17,
    LANG_HUNGARIAN = 18, LANG_SLOVENIAN = 19, LANG_CROATIAN = 20, LANG_ROMANIAN = 21, LANG_ALBANIAN = 22,
    LANG_TURKISH = 23, LANG_ESTONIAN = 24, LANG_LATVIAN = 25, LANG_LITHUANIAN = 26, LANG_ESPERANTO = 27,
    LANG_SERBIAN = 28, LANG_MACEDONIAN = 29, LANG_MOLDAVIAN = 30, LANG_BULGARIAN = 31, LANG_BYELORUSSIAN = 32,
    LANG_UKRAINIAN = 33, LANG_RUSSIAN = 34, LANG_BRAZILIAN = 41
};

enum tagCHR_FILTER {
    CHR_DIGIT = 1, CHR_UPPER = 2, CHR_LOWER = 4, CHR_PUNCTUATION = 8, CHR_OTHER = 16, CHR_PLUS = 32,
    CHR_ALL = 31
};

enum { CHR_REJECTED = 0x7F7F, CHR_SPACE = 0x2020, CHR_HYPHEN = 0x202D, CHR_SOFT_HYPHEN = 0x482D };

/* Answers of a word check. */
enum tagCHECKWORDRETURNCODE {
    CHK_REJECTED = 0, CHK_NOT_FOUND = 1, CHK_NOT_CHECKED = 2, CHK_FOUND = 3, CHK_FOUND_USER = 4
};

/* Dictionaries bundled for word checks. */
typedef struct tagHCHK *HCHK;

/* ---- zones and tables ---- */

enum tagFILLINGMETHOD {
    FM_DEFAULT = 0, FM_OMNIFONT = 1, FM_DOT9 = 2, FM_BARCODE = 3, FM_OMR = 4, FM_ICR = 5, FM_BRAILLE = 6,
    FM_DOT24 = 7, FM_OCRA = 8, FM_OCRB = 9, FM_MICR = 10, FM_BARCODE2D = 11, FM_ASIAN = 14, FM_NONE = 15,
    FM_NO_OCR = 16
};

enum tagRECOGNITIONMODULE {
    RM_AUTO = 0, RM_MTX = 1, RM_KEL = 2, RM_DOT = 3, RM_BAR = 4, RM_OMR = 5, RM_HNR = 6, RM_RER = 7,
    RM_BRA = 8, RM_MAT = 9, RM_SEA = 10, RM_PLUS2W = 11, RM_GLK = 12, RM_PLUS3W = 13, RM_ASN = 14, RM_NONE = 15
};

/* Kinds of zones. */
enum ZONE_TYPE {
    ZONE_TEXT = '1', ZONE_TABLE = 't', ZONE_PICTURE = 'g',
    ZONE_LARGE_PICTURE = 'G', /* it took others in, or is a picture beyond doubt */
    ZONE_IGNORED = 'i'        /* read by no engine */
};

/* The host's word check of a zone: zone number, word in UTF-16, the verdict to change; a zone with
 * callback data gets it as a fourth argument. */
typedef uint32_t (*ZONE_CHECK_FN)(int32_t zone, const char16_t *word, uint32_t *verdict, void *data);

typedef struct tagZONE {
    RECT rect;
    int32_t seq;
    int32_t fm;     /* tagFILLINGMETHOD */
    int32_t rm;     /* tagRECOGNITIONMODULE */
    int32_t filter; /* tagCHR_FILTER */
    char type;      /* ZONE_TYPE; any other is text */
    char reserved;
    uint32_t userdata;
    uint32_t chk_control;
    ZONE_CHECK_FN chk_fn;
    char chk_sect[17];
} ZONE, *LPZONE;

typedef struct tagCELL_INFO {
    RECT rect; /* of the page in table.h, of the zone in img.h */
    ZOV_COLOR color;
    uint16_t flags;
    uint8_t leftStyle, leftWidth, topStyle, topWidth, rightStyle, rightWidth, bottomStyle, bottomWidth;
    int32_t reference; /* -1 none */
} CELL_INFO;
ZOV_STATIC_ASSERT(sizeof(CELL_INFO) == 36, "table cell");

/* ---- letters ---- */

/* One recognised character. Written raw into files: 36 bytes, the word at offset 22 unaligned, so never
 * take the address of a member. */
#pragma pack(push, 2)
typedef struct tagLETTER {
    uint16_t left, top, width, height; /* the ink's box */
    int16_t baseline;                  /* from the top of the box */
    uint8_t spaces;                    /* before the letter; 0 at a line start */
    uint8_t engine;
    uint16_t code, alt1, alt2;         /* internal codes; Unicode in copies for the host */
    uint16_t zone;                     /* as ZovGetZoneInfo counts them */
    uint16_t cell;                     /* of the zone's table, as TableGetCellInfo counts them */
    uint32_t origin;                   /* LETTER_ORIGIN_... */
    uint8_t weight;                    /* stroke weight, 0 unknown */
    uint8_t marks;                     /* LETTER_MARK_... */
    uint8_t doubt;                     /* 0 certain, 64 and more suspect; 0x80 its word is suspect */
    uint8_t style;                     /* LETTER_STYLE_... */
    uint8_t size;                      /* points, 255 unknown */
    uint8_t ends;                      /* LETTER_END_... */
    int16_t language, language2;       /* of the word; -1 none */
} LETTER;
#pragma pack(pop)
ZOV_STATIC_ASSERT(sizeof(LETTER) == 36, "letter record");

enum {
    LETTER_MARK_OUTSIDE_SET = 0x01, LETTER_MARK_DROP_CAP = 0x04, LETTER_MARK_TALL = 0x08,

    LETTER_DOUBT_MASK = 0x7F, LETTER_DOUBT_SUSPECT = 64, LETTER_DOUBT_WORD = 0x80,

    LETTER_STYLE_LOWERED = 0x01, LETTER_STYLE_ITALIC = 0x02, LETTER_STYLE_RAISED = 0x04,
    LETTER_STYLE_BOLD = 0x08, LETTER_STYLE_SERIF = 0x20, LETTER_STYLE_PROPORTIONAL = 0x40,
    LETTER_STYLE_UNDERLINED = 0x80,

    LETTER_END_LINE = 0x01, LETTER_END_PARAGRAPH = 0x02, LETTER_END_WORD = 0x04, LETTER_END_ZONE = 0x08,
    LETTER_END_PAGE = 0x10, LETTER_END_CELL = 0x20
};

/* Fields of LETTER::origin: shift and mask. */
enum {
    LETTER_ORIGIN_DOUBTFUL = 0x80, LETTER_ORIGIN_CHANGED = 0x100, LETTER_ORIGIN_WORD = 0x200,
    LETTER_ORIGIN_FM_SHIFT = 10, LETTER_ORIGIN_FM_MASK = 0x1F,       /* filling method */
    LETTER_ORIGIN_LANG_SHIFT = 16, LETTER_ORIGIN_LANG_MASK = 0x3F,   /* language + 1, 0 where it does not fit */
    LETTER_ORIGIN_ENGINE_SHIFT = 22, LETTER_ORIGIN_ENGINE_MASK = 0x1F,
    LETTER_ORIGIN_ROW_SHIFT = 27, LETTER_ORIGIN_ROW_MASK = 0x1F      /* row line */
};

/* ---- the API's records ---- */

typedef struct ModuleInfoRecord {
    int32_t version; /* above 0 ready, 0 not started, -1 failed */
    int32_t error;
} ModuleInfoRecord;

/* Numbers of the module records. */
enum ZOV_MODULE {
    MODULE_API = 0, MODULE_CORE = 1, MODULE_DOT = 2, MODULE_BARCODE = 3, MODULE_OMR = 4, MODULE_HANDPRINT = 5,
    MODULE_DECOMP = 6, MODULE_IMG = 7, MODULE_IMF = 8, MODULE_CHR = 9, MODULE_ATM = 10, MODULE_TXT = 11,
    MODULE_SPELL = 12, MODULE_SCANNER = 13, MODULE_HANDPRINT2 = 14, MODULE_BRAILLE = 15, MODULE_OCRMGR = 16,
    MODULE_PAGE_ENGINE = 17, MODULE_MATRIX = 18, MODULE_BARCODE2D = 19, MODULE_VOTE2 = 20,
    MODULE_THIRD_ENGINE = 21, MODULE_VOTE3 = 22, MODULE_ASIAN = 23, MODULE_COUNT = 24
};

/* Of the last page. */
typedef struct STATISTIC {
    uint32_t letters, suspects, rejects;
    uint32_t corrections; /* words that the spelling changed */
    /* In milliseconds, without the host's callbacks. The engines' time is recognitionTime; conversionTime is that of
       the whole ZovRecognize and of the conversions after it. */
    uint32_t recognitionTime, conversionTime, loadTime, preprocessTime, zoneTime;
} STATISTIC;
ZOV_STATIC_ASSERT(sizeof(STATISTIC) == 36, "statistics");

/* Blocks of the program allocator; null where the count is 0. */
typedef struct PDFINFO {
    uint32_t letterCount;
    LETTER *letters;
    uint32_t fontCount;
    void *fonts; /* records of 88 bytes, the PDF reader's own */
    uint32_t attributes;
} PDFINFO;

/* ---- engine settings ---- */

/* What matters more where an engine has to choose. */
enum ZOV_TRADEOFF { TRADEOFF_ACCURATE = 0, TRADEOFF_BALANCED = 1, TRADEOFF_FAST = 2 };

enum { ZOV_BAR_TYPES = 19 };
typedef uint32_t BAR_ENA[ZOV_BAR_TYPES]; /* which barcode types are read */

/* The boxes of a hand-print form. */
typedef struct HNR_BOXDATA { int32_t height, width, space; } HNR_BOXDATA;

/* Parameters of the second hand-print engine, passed on unchanged. flags: 1 noise reduction, 2 sloping lines are set
 * straight. mode, from its lowest bits: 2 for spaces between characters (found out, proportional, equal), 2 for the
 * context of lines (used, none, strict), 2 for what a zone holds (lines, one line, one character). */
typedef struct ICR2PLUS {
    uint32_t loadParameterFile, flags;
    uint8_t mode, reserved;
    uint16_t lineSpace, baseline, spaceMinimum, spaceMaximum, zoneSlope;
} ICR2PLUS;
ZOV_STATIC_ASSERT(sizeof(ICR2PLUS) == 20, "hand-print parameters");

/* ---- document output ---- */

enum { OUT_NONE = 0, OUT_AUTO = 1, OUT_PREDEFINED = 2 };
enum { OUT_TABLEUSETABS = 0, OUT_TABLEUSECELLS = 1 };

typedef struct OUTDOCUMENT {
    int32_t PaperSize, nPaperSize, nOrientation;
    int32_t Language, nLanguage;
    int32_t RetainGraphics, TextInBoxes;
    int32_t Margins, nMargins[4]; /* twips */
    int32_t RetainpageBreaks, TableMethod;
} OUTDOCUMENT;

typedef struct OUTPARAGRAPH {
    int32_t SpaceBefore, nSpaceBefore;
    int32_t ParagraphIndent, nFirstLineIndent;
    int32_t LineSpacing, nLineSpacing;
    int32_t Alignment, nAlignment;
} OUTPARAGRAPH;

typedef struct OUTCHARACTER {
    int32_t OutPutFont;
    const char *FontNames[5];
    int32_t nCharacterSize; /* points */
    int32_t RetainBold, RetainItalic, RetainUnderline;
} OUTCHARACTER;

typedef struct OUTMARK {
    uint8_t Col_SuspCharacter, Col_RejectionSymbol, Col_MissingSymbol, Col_SuspWord;
    const char16_t *texts[15]; /* null or empty: no mark */
} OUTMARK;

typedef struct TXTFORMATINFO {
    const char *name;
    const char *library;
    const char *extension;
    uint32_t reserved;
    int32_t Category;
    int32_t CharSetKind;
} TXTFORMATINFO, OUTPUTCONVERTERINFO;

#endif
