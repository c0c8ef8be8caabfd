/* The result file: recognised pages with their layout, as the library writes them and converters read them.
 *
 * A file is a sequence of records. A record is ESC GS, a tag of three characters, fields that end with US, and
 * RS; a letter is FS and its 36 bytes. A page is
 *
 *   PDT  page header
 *   APO  zone header, for each zone; then what the zone holds:
 *     text     BNP SFF paragraph; letters with BBT ITO BUL (bold, italic, underlined on; EBT ITF EUL off) and
 *              SFS (size) before them; SNL line end, HNL end of the paragraph; SHL a hyphen that divides a word
 *     table    CEL row, CRL the lines around its cells; SFF, NTB tab stop, letters and HNL in each cell; NEC next cell, NCR end of the row
 *     picture  nothing
 *   PRL  a ruling line of the page, for each
 *   PSH  a bar or panel that text stands on, for each
 *   PDW  a drawing among the text, for each
 *   PST  a stamp over the text, for each
 *   PCL  an area that the host has cleared, for each in their order
 *   EOP
 *
 * A copy made for a document may hold marks anywhere within the page: BCL and ECL begin and end a colour, and letters
 * for which IsAtmMark is true are texts that the host asked for.
 *
 * Lengths are twips (1/1440 inch) by the image's horizontal resolution.
 *
 * This header and the files of ATMTXT/reader are compiled into converter modules as well.
 */
#ifndef ATM_H
#define ATM_H

#include "imgapi.h"

#ifdef __cplusplus

#include <string>
#include <vector>

inline int PixelsToTwips(int pixels, int resolution) { return int(int64_t(pixels) * 1440 / resolution); }
inline int TwipsToPixels(int twips, int resolution) { return int(int64_t(twips) * resolution / 1440); }

enum ATM_CONTROL : char { ATM_ESC = 0x1B, ATM_FS = 0x1C, ATM_GS = 0x1D, ATM_RS = 0x1E, ATM_US = 0x1F };

/* Bytes of an image's path. Some readers know only 291, and refuse a file with a longer one. */
constexpr size_t ATM_LONGEST_PATH = 4095;

/* The ruling lines around each cell of a row; sums of what follows. A file may be without it. */
constexpr char ATM_RULES[] = "CRL";
enum ATM_RULE { ATM_RULE_LEFT = 1, ATM_RULE_TOP = 2, ATM_RULE_RIGHT = 4, ATM_RULE_BOTTOM = 8, ATM_RULES_ALL = 15 };

/* Of intermediate files: where a zone without a frame stands, and how wide the cells of the next row are, which stand between
 * tabs. Converters that do not know them pass over them. */
constexpr char ICF_ZONE_PLACE[] = "ZPL", ICF_CELL_WIDTHS[] = "CWD";

/* The place of a ruling line: left, top, right and bottom. A file may be without it. */
constexpr char ATM_PAGE_RULE[] = "PRL";

/* The place of a bar or panel of another colour than the paper, with text on it, that colour, 0xRRGGBB, and 1 when the text is
 * lighter. A file may be without it, or end it behind the colour. */
constexpr char ATM_SHADE[] = "PSH";

/* The place of a drawing that is no zone, since text stands on it or around it. A file may be without it. */
constexpr char ATM_DRAWING[] = "PDW";

/* The place of a line that stays text where a drawing reaches around it. A file may be without it. */
constexpr char ATM_TEXT_ON_DRAWING[] = "PTD";

/* The place of a stamp over text. A zone with the same place holds its words. A file may be without it. */
constexpr char ATM_STAMP[] = "PST";

/* What IMG_CLEARED says, number by number. The page's file still shows what was there. A file may be without it. */
constexpr char ATM_CLEARED[] = "PCL";

/* Thrown by the reader. */
struct AtmError {
    ZOVERR code;
};

struct AtmPage {
    std::string file;     /* the page's image file, empty when there is none */
    int page = 0;         /* its number within that file */
    std::string original; /* the file of the grey or colour original */
    int originalPage = 0;
    int bitsPerPixel = 1;
    int fax = 0, inversion = 0;   /* done to the page before it was recognised: 0 or 1 */
    int rotation = IMG_ROTATE_NO; /* IMG_ROTATE */
    int slope = 0;                /* per mille */
    int resolution = 300, width = 0, height = 0;
    RECT rect{}; /* around all zones, twips */
    std::vector<IMG_CLEARED> cleared; /* from the records behind the zones */
    int language = -1;
    int zones = 0;
    int version = 60;    /* 30, 32, 40 or 60 */
    int letterSize = 36; /* bytes of a letter record */
};

struct AtmZone {
    enum Kind { Text = 0, Table = 1, Picture = 2 };
    int kind = Text;
    RECT rect{}, adjusted{}; /* twips */
    int seq = 0;
};

struct AtmParagraph {
    int spaceBefore = 0;
    int alignment = 0; /* 0 left, 1 right, 2 centred, 3 justified */
    int leftIndent = 0, rightIndent = 0, firstIndent = 0;
    int lineSpacing = 0; /* class 0 to 3 */
};

/* Number of the font that an SFF record asks for: letters without serifs are 1 more, those of one width 2; without both
 * marks nobody looked at their shape. */
inline int font_of(bool proportional, bool serif)
{
    return !proportional && !serif ? 0 : (proportional ? 0 : 2) + (serif ? 0 : 1);
}

/* Reads a result file record by record: GetTag, then the function for that record or SkipRecord. */
class AtmReader {
public:
    explicit AtmReader(const char *file);
    AtmReader(const AtmReader &) = delete;
    AtmReader &operator=(const AtmReader &) = delete;
    ~AtmReader();

    /* The next record's tag; "ZOV" for a letter; empty at the end of the file. A file that is empty, or ends within a
     * page, is damaged: 2564. */
    std::string GetTag();

    AtmPage GetPage();             /* PDT */
    AtmZone GetZone();             /* APO */
    AtmParagraph GetParagraph();   /* BNP */
    std::vector<int> GetNumbers(); /* the fields of any record of numbers */
    LETTER GetLetter();            /* ZOV */
    LETTER GetHyphen();            /* SHL */
    IMG_CLEARED GetCleared();      /* PCL */
    void SkipRecord();

    /* From now on all that is read is appended to `bytes` too; null ends that. */
    void Keep(std::string *bytes) { kept_ = bytes; }

    /* Share of the file that was read, for progress. */
    int percent() const;

private:
    bool fill();
    char byte();
    void bytes(void *target, size_t count);
    std::string text(size_t longest);
    int number();
    void record_end();
    std::string end_of_file();

    std::string file_;
    uint32_t handle_ = 0;
    std::vector<char> buffer_;
    size_t position_ = 0, end_ = 0;
    int64_t read_ = 0, size_ = 0;
    bool pageOpen_ = false; /* its EOP is still to come */
    AtmPage page_;
    std::string *kept_ = nullptr;
};

/* Letters that were read have a box; the spaces between them have the languages of their neighbours. */
inline bool IsAtmMark(const LETTER &letter)
{
    return !letter.width && !letter.height && !letter.language && !letter.language2;
}

/* The page's picture as it was recognised: the file that the page names, or one of that name beside the result file,
 * loaded again, turned and straightened, and cleared where the host has cleared it. 1 bit, 8 or 24 bits a pixel; 0 is
 * what the file has. The caller frees it with ImgFree. 2575: the page names no file, or the file holds another page by
 * now. Thread settings for straightening are those of the recognition. ownPixels: the file's, though the page was
 * recognised in another size. */
ZOVERR AtmLoadImage(const AtmPage &page, const char *resultFile, int bitsPerPixel, HIMG *image, bool ownPixels = false);

#endif
#endif
