/* Voting: two or three engines read a page, and one text comes out; the text layer of a PDF page joins in the same way.
 *
 * Hosts and the recognition manager need only the functions at the top. The classes show how it works, in this order:
 *
 *   CVoteRes      what one engine read: one string of internal codes, and an object for every shape on the page
 *   CVoteSync     the links between the objects of two results that lie in the same place, and what differs there
 *   CGetVSync     the stretches where two linked results agree and differ; CGetVWSync by whole words, CGetWSync by words
 *                 one at a time
 *   CVoteAgent    looks at a result beside another one and proposes repairs; it never changes a result itself
 *   CSuperior     runs the agents one after another and builds the result of the vote from what they propose
 *
 * The classes throw voteerr and tagZOVERR; the functions at the top turn both into status codes.
 */
#ifndef VOTE_H
#define VOTE_H

#include "zovtypes.h"

/* ---- the vote ----
 *
 * Boxes are tight and in pixels of `image`, which also has the zones. `voted` comes from the
 * program allocator and is the caller's. 204: more letters than the count can hold. */

/* 65: already started, or not started. */
ZOVAPI ZOVERR _VoteInit(void);
ZOVAPI ZOVERR _VoteQuit(void);
/* Kept for old callers; always 211. */
ZOVAPI ZOVERR _Vote(uint32_t a, uint32_t b, uint32_t c, uint32_t d, uint32_t e, uint32_t f, uint32_t g);
/* Two engines, the better one first. The last four arguments are on with 1. */
ZOVAPI ZOVERR _VotePlusA(HIMG image, HCHK check, const LETTER *first, uint16_t firstCount, const LETTER *second,
                         uint16_t secondCount, LETTER **voted, uint16_t *votedCount, int32_t spellRun,
                         int32_t checkGoodWords, int32_t suggestWord, int32_t suggestAllWords);
/* Three engines. */
ZOVAPI ZOVERR _VotePlusB(HIMG image, HCHK check, const LETTER *first, uint16_t firstCount, const LETTER *second,
                         uint16_t secondCount, const LETTER *third, uint16_t thirdCount, LETTER **voted,
                         uint16_t *votedCount);
/* Marks the letters of unknown words, in place. */
ZOVAPI ZOVERR _SpellText(HIMG image, HCHK check, LETTER *letters, uint16_t count, int32_t checkGoodWords,
                         int32_t suggestWord, int32_t suggestAllWords);
/* Joins the text layer of a PDF page with what was recognised. `underlines`, which may be null: places where a low line
 * is a drawing, not a character. The image's zones grow to hold their letters. */
ZOVAPI ZOVERR mergePD(HIMG image, HCHK check, PDFINFO *info, const LETTER *layer, uint16_t layerCount,
                      const LETTER *recognised, uint16_t recognisedCount, LETTER **merged, uint16_t *mergedCount,
                      const RECT *underlines, int32_t underlineCount);

#ifdef __cplusplus

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

class INT_THRESHOLD;
struct EXPORTSET;

/* Thrown by all classes below. */
enum voteerr : uint32_t {
    VOTE_FILEWRITE = 1,
    VOTE_FILEHEADER_INVALID = 256, VOTE_TEXTWRITE = 257, VOTE_FILEREAD = 258, VOTE_FILE_BADOBJSTRUCT = 259,
    VOTE_ARRAYINDEX_INVALID = 288, VOTE_NOTENOUGH_MEM = 289, VOTE_POINTER_INVALID = 291, VOTE_EMPTY_ARRAY = 292,
    VOTE_TYPEOVERFLOW = 320,
    VOTE_FUNCTION_ERR = 352, VOTE_OVERLAPPED_AGENT_OBJS = 353, VOTE_BAD_PARAMETERS = 354
};

/* No object, no text, no partner. */
constexpr uint32_t VOTE_NONE = 0xFFFFFFFF;

/* Blocks that a caller frees. The first two throw VOTE_NOTENOUGH_MEM. */
ZOVAPI void *voteMallocEx(size_t size);
ZOVAPI void *voteReallocEx(void *block, size_t size);
ZOVAPI void voteFreeEx(void *block);

/* ---- one engine's reading ---- */

/* Flags of an object; _makeflagstring writes them as the letters W, L, B and S. */
enum VOTE_FLAG : uint8_t {
    VOTE_WORD_END = 1, VOTE_LINE_END = 2,
    VOTE_DOUBTFUL = 64, /* the engine's doubt was 64 or more */
    VOTE_SUSPECT = 128  /* no dictionary knows the word */
};

/* Further marks of an object. */
enum VOTE_MARK : uint32_t {
    VOTE_MARK_1 = 1, VOTE_MARK_2 = 2, /* LETTER::marks 0x01; 0x02 */
    VOTE_MARK_DROP_CAP = 4,
    VOTE_MARK_NOT_ENABLED = 8 /* a character was rejected because its zone does not enable it */
};

/* In pixels; right and bottom are outside. */
class QV_EXPORT CVRect {
public:
    CVRect() = default;
    CVRect(uint32_t left, uint32_t top, uint16_t width, uint16_t height)
        : left(left), top(top), right(left + width), bottom(top + height)
    {
    }
    operator RECT() const { return {int32_t(left), int32_t(top), int32_t(right), int32_t(bottom)}; }
    operator SIZE() const { return {int32_t(Width()), int32_t(Height())}; }

    uint32_t Width() const { return right - left; }
    uint32_t Height() const { return bottom - top; }
    uint64_t GetArea() const { return uint64_t(Width()) * Height(); }
    /* These answer false and change nothing when the result would be empty. */
    bool Intersect(const CVRect &a, const CVRect &b);
    bool Union(const CVRect &a, const CVRect &b);

    uint32_t left = 0, top = 0, right = 0, bottom = 0;
};

/* A run of characters of a result's string. */
class QV_EXPORT CVStrI {
public:
    CVStrI() = default;
    CVStrI(uint32_t start, uint32_t length) : start(start), length(length) {}

    static uint8_t _interpretflagstring(const char *text);
    static void _makeflagstring(char *text, uint8_t flags); /* appends */

    uint32_t start = 0, length = 0;
};

/* Alternative codes, one for each character of an object, 0 none. Most objects have none at all. */
class QV_EXPORT CVoteAlternatives {
public:
    uint32_t Count() const { return codes_ ? codes_[0] : 0; }
    uint16_t At(uint32_t i) const { return i < Count() ? codes_[i + 1] : uint16_t(0); }
    void Set(uint32_t i, uint16_t code); /* fills up with 0 before it */
    void Copy(const CVoteAlternatives &source);
    void Clear() { codes_.reset(); }

private:
    std::unique_ptr<uint16_t[]> codes_; /* the count, then the codes */
};

/* One shape on the page with its characters: those of the result's string from `start` to the next object's start. The
 * fields are those of the letter record. Copies have no alternatives; CopyObj takes them along. */
class QV_EXPORT CVoteObj {
public:
    CVoteObj() = default;
    explicit CVoteObj(const LETTER &letter, uint32_t flags = 0);
    CVoteObj(const CVRect &rect, int16_t baseline, const CVStrI &text, uint16_t zone, uint8_t doubt, uint8_t style,
             uint8_t size, uint8_t weight, uint32_t flags);
    CVoteObj(const CVoteObj &source);
    CVoteObj(CVoteObj &&) noexcept = default;
    CVoteObj &operator=(const CVoteObj &source);
    CVoteObj &operator=(CVoteObj &&) noexcept = default;

    void CopyObj(const CVoteObj &source);
    void FreeObj();
    void SetRect(const CVRect &rect);
    void SetStrIndex(const CVStrI &text) { start = text.start; }
    /* Into a cleared record; code, spaces, alternatives and line end are the caller's. */
    void GetLetter(LETTER &letter) const;

    operator CVRect() const { return {left, top, width, height}; }
    /* Only for objects inside a result. */
    operator CVStrI() const { return {start, (this + 1)->start - start}; }
    bool Has(uint8_t flag) const { return flags & flag; }
    bool SameBox(const CVoteObj &other) const
    {
        return left == other.left && top == other.top && width == other.width && height == other.height;
    }

    static uint8_t SetBorderFlags(const LETTER &letter);
    static uint8_t SetSureFlags(const LETTER &letter);
    static void GetBorderFlags(LETTER &letter, uint8_t flags);
    static void GetSureFlags(LETTER &letter, uint8_t flags);
    static int32_t SetLanguages(CVoteObj &object, const LETTER &letter); /* answers the language, -1 none */
    static void GetLanguages(LETTER &letter, const CVoteObj &object);

    uint32_t left = 0, top = 0;
    uint16_t width = 0, height = 0;
    int16_t baseline = 0;      /* from the top */
    uint16_t zone = 0;
    uint32_t start = 0;        /* in the result's string */
    uint8_t flags = 0;         /* VOTE_FLAG */
    uint8_t changes = 0;       /* bits of the agents that changed the object */
    uint8_t language = 0xFF;   /* 0xFF none */
    uint8_t language2 = 0xFF;
    uint8_t doubt = 0;         /* 0 to 127; the vote sets it anew */
    uint8_t ownDoubt = 0;      /* what the engine said */
    uint8_t engine = 0;        /* LETTER::engine; after SetConfidenceLevel the word ends' agreement */
    uint8_t style = 0, size = 0, weight = 0;
    uint32_t marks = 0;        /* VOTE_MARK */
    uint32_t origin = 0;       /* LETTER::origin */
    CVoteAlternatives first, second;
};

/* A text of internal codes. */
class QV_EXPORT CVoteString {
public:
    CVoteString() = default;
    CVoteString(const uint16_t *text, uint32_t count) { Append(text, count); }

    uint32_t Append(const uint16_t *text, uint32_t count); /* null: room only; answers where it begins */
    void Insert(uint32_t position, const uint16_t *text, uint32_t count);
    void Remove(uint32_t position, uint32_t count);
    void Empty() { codes_.clear(); }
    void setGrow(uint32_t) {} /* it grows by itself */

    /* 8-bit text in a code set, a character for a byte. */
    void ConvertCP2String(uint32_t position, const char *text, EXPORTSET *set);
    char *ConvertString2CP(uint32_t position, uint32_t count, EXPORTSET *set) const; /* freed with voteFreeEx */

    uint32_t GetLength() const { return uint32_t(codes_.size()); }
    const uint16_t *GetString() const { return codes_.data(); }
    uint16_t *GetString() { return codes_.data(); }
    uint16_t GetAt(uint32_t i) const { return codes_[i]; }
    uint16_t &ElementAt(uint32_t i) { return codes_[i]; }
    uint16_t &ElementAt(const CVStrI &text) { return codes_[text.start]; }
    uint16_t operator[](uint32_t i) const { return codes_[i]; }
    uint16_t &operator[](uint32_t i) { return codes_[i]; }
    uint16_t operator[](const CVStrI &text) const { return codes_[text.start]; }
    uint16_t &operator[](const CVStrI &text) { return codes_[text.start]; }

private:
    std::vector<uint16_t> codes_;
};

/* What one engine read on a page, in reading order. Behind the last object lies an end entry, whose start is the length
 * of the string. Positions past the end throw VOTE_ARRAYINDEX_INVALID where a method says nothing else. */
class QV_EXPORT CVoteRes {
public:
    static const char *const CODE_PAGE; /* the name of the internal codes */

    CVoteRes() : objects_(1) {}
    CVoteRes(const CVoteRes &source);
    CVoteRes(CVoteRes &&source) : CVoteRes() { swap(source); }
    CVoteRes &operator=(const CVoteRes &source); /* a copy always has a language name */
    CVoteRes &operator=(CVoteRes &&source) { swap(source); return *this; }
    void swap(CVoteRes &other) noexcept;
    void Free();

    /* Letters to objects and back. Letters with one box are one object. Writing answers how many letters there are in
     * `out`, at most `max`; a result has as many as its string has characters. */
    uint32_t readLetters(const LETTER *letters, uint32_t count);
    uint32_t write2Letters(LETTER *out, uint32_t max) const;

    uint32_t GetObjNum() const { return uint32_t(objects_.size() - 1); }
    CVoteObj *GetObjs() { return objects_.data(); }
    const CVoteObj *GetObjs() const { return objects_.data(); }
    CVoteObj &operator[](uint32_t i) { return objects_[i]; }
    const CVoteObj &operator[](uint32_t i) const { return objects_[i]; }
    CVoteObj &ObjElementAt(uint32_t i) { return objects_[i]; }
    CVoteObj GetObjAt(uint32_t i) const { return objects_[i]; }

    uint32_t GetLength() const { return string_.GetLength(); }
    CVoteString &GetVoteString() { return string_; }
    const CVoteString &GetVoteString() const { return string_; }
    const uint16_t *GetString(const CVStrI &text) const { return string_.GetString() + text.start; }
    uint16_t *GetString(const CVStrI &text) { return string_.GetString() + text.start; }
    /* The characters of `count` objects. */
    CVStrI GetStringIndex(uint32_t first, uint32_t count) const;
    /* From the object on up to and with the next one that has a flag of `mask`; the index moves behind it. */
    CVStrI GetStringAt(uint32_t &index, uint32_t mask) const;
    /* The word that holds the object; the index moves behind it. The first form answers the word's first object. */
    uint32_t GetWord(uint32_t *index) const;
    CVStrI GetWord(uint32_t &index) const;
    uint32_t GetObjFromString(uint32_t position) const;

    /* These add one shape, or join it with the last object when both have the same place, and answer how many objects
     * there were before. */
    uint32_t Append(const LETTER &letter, uint32_t flags);
    uint32_t Append(uint32_t left, uint32_t top, uint16_t width, uint16_t height, int16_t baseline,
                    const uint16_t *text, uint32_t count, uint16_t zone, uint8_t doubt, uint8_t style, uint8_t size,
                    uint8_t weight, uint32_t flags, uint32_t origin);
    uint32_t Append(const CVoteObj &object, const uint16_t *text, uint32_t count);
    void InsertObj(uint32_t at, const CVoteObj &object, const uint16_t *text, uint32_t count);
    void InsertObjs(uint32_t at, const CVoteRes &source, uint32_t first, uint32_t count);
    uint32_t AddObjs(const CVoteRes &source, uint32_t first, uint32_t count);
    void RemoveObjs(uint32_t first, uint32_t count);

    /* Empty: none, or unknown. */
    const std::string &GetEngineName() const { return engine_; }
    const std::string &GetLanguageName() const { return language_; }
    const std::string &GetImageName() const { return imageName_; }
    const std::string &GetCodePage() const { return codePage_; }
    uint32_t GetPage() const { return page_; }
    uint32_t GetZone() const { return zone_; }
    HIMG GetImage() const { return image_; }
    HCHK GetCheck() const { return check_; }
    void SetEngine(const char *name) { engine_ = name ? name : ""; }
    void SetLanguage(const char *name) { language_ = name ? name : ""; }
    void SetImageName(const char *name) { imageName_ = name ? name : ""; }
    void SetCodePage(const char *name) { codePage_ = name ? name : ""; }
    void SetPage(uint32_t page) { page_ = page; }
    void SetZone(uint32_t zone) { zone_ = zone; }
    void SetImage(HIMG image) { image_ = image; }
    void SetCheck(HCHK check) { check_ = check; }

    int32_t GetLanguage() const { return getLanguageID(language_.c_str()); }
    static int32_t getLanguageID(const char *name); /* -1 unknown */

    /* The text in a code set, "@" for what it lacks. */
    bool c2t(std::FILE *file, const char *codeSet) const;
    /* A letter dump ("LCS2") from an open file. Both answer false; failures are thrown. */
    bool rflcs(int32_t file);
    bool rflcs2(int32_t file);

    /* Mean height of a word's letters by their size, in hundredths of `factor`; moves on to the next word. */
    static uint32_t wordH(LETTER **word, const LETTER *end, uint32_t factor);
    /* Sets the spaces before words from the gaps, and aligns words that stand in columns. */
    static void expSpaces(LETTER *letters, uint32_t count, HIMG image);

private:
    uint32_t add(CVoteObj &&object, const uint16_t *text, uint32_t count);
    bool joins(const CVoteObj &object) const;
    CVoteObj &join(const CVoteObj &object, const uint16_t *text, uint32_t count);
    void shiftStarts(uint32_t from, uint32_t difference);
    void setNames(const LETTER *first);

    std::string engine_, language_, imageName_, codePage_ = CODE_PAGE;
    uint32_t page_ = 0, zone_ = 0;
    HIMG image_ = nullptr;
    HCHK check_ = nullptr;
    CVoteString string_;
    std::vector<CVoteObj> objects_;
};

/* Rejects the characters that an object's zone does not enable. */
ZOVAPI void DeleteNotEnabledChars(CVoteRes *result);

/* The name of the work file, in its parts. */
class QV_EXPORT CVGlobal {
public:
    void SetWorkFile(const char *path); /* null: none */
    void Free() { SetWorkFile(nullptr); }
    const char *GetWorkPath() const { return folder_.c_str(); }
    const char *GetWorkFileTitle() const { return title_.c_str(); }
    const char *GetWorkExtension() const { return extension_.c_str(); }
    const char *GetInfo() const { return ""; }

private:
    std::string folder_, title_, extension_;
};
ZOVAPI CVGlobal *GetGlobal(void);

/* ---- two results, linked ---- */

/* How an object differs from its partners in the other result. */
typedef uint32_t differin_t;
enum VOTE_DIFFERENCE : uint32_t {
    DIFF_TEXT = 0x0001,
    DIFF_ORDER = 0x0002,        /* its link crosses others */
    DIFF_ORDER_LOOSE = 0x0004,  /* with DIFF_ORDER: objects with several partners take part */
    DIFF_ORDER_INSIDE = 0x0008, /* in order itself, but between links that cross */
    DIFF_ALONE = 0x0010,        /* no partner */
    DIFF_WORD_END = 0x0020,
    DIFF_GROUP = 0x1000,        /* linked with objects that differ */
    DIFF_WORD = 0x2000,         /* in a word that differs */

    DIFF_ANY_ORDER = 0x000E,
    DIFF_ANY = 0x103F
};

/* First partner of an object, as a position in the list of partners, and how the object differs. */
struct tagHASH {
    uint32_t first;
    differin_t difference;
};

/* The partners of the objects of one result, by their left edge. Two end entries follow the last object's range. */
class QV_EXPORT CVSyncArray {
public:
    void Alloc(uint32_t objects);
    void Grow();
    void NewHash(); /* begins the next object */
    void AppendToCurr(uint32_t partner) { items.push_back(partner); }
    void InsertInCurr(uint32_t partner, uint32_t left, const CVoteRes &other);
    void Append(const CVSyncArray &source, uint32_t first, uint32_t count, uint32_t delta);
    void Close(uint32_t otherObjects);
    uint32_t IsItemInArr(uint32_t object, uint32_t partner) const; /* its position, or VOTE_NONE */

    const uint32_t *GetFirstItem(uint32_t object) const { return items.data() + ranges[object].first; }
    uint32_t GetSyncNum(uint32_t object) const { return ranges[object + 1].first - ranges[object].first; }
    differin_t GetDiff(uint32_t object) const { return ranges[object].difference; }
    uint32_t GetObjNum() const { return objects; }

    std::vector<tagHASH> ranges;
    std::vector<uint32_t> items;
    uint32_t objects = 0;
};

class CVoteSync;

/* Two linked results cut into parts: a stretch where both agree, then one where they differ. The last part closes the
 * text; its differing stretch is empty. */
class QV_EXPORT CGetVSync {
public:
    CGetVSync() = default;
    explicit CGetVSync(CVoteSync &sync); /* groups of differing objects */

    uint32_t GetDiffPartNum() const { return borders_.size() < 8 ? 0 : uint32_t(borders_.size() - 4) / 4; }
    /* First object and count of a part's stretch in one of the two results. */
    uint32_t GetSame(uint32_t part, const CVoteRes &result, uint32_t &count) const;
    uint32_t GetDiff(uint32_t part, const CVoteRes &result, uint32_t &count) const;
    /* The next part, from `part` on, that differs in any or in all ways of the mask. */
    bool GetDiffOr(differin_t mask, uint32_t &part) const;
    bool GetDiffAnd(differin_t mask, uint32_t &part) const;
    differin_t GetDiffType(uint32_t part) const;

    static void mergeVRes(CVoteSync *sync); /* marks the groups */

    CVoteSync &GetSync() const { return *sync_; }
    uint64_t GetSerial() const { return serial_; } /* no other view has it, also later in the same place */

protected:
    void start(CVoteSync &sync);
    void makemergearray(differin_t mask);
    void addPart(uint32_t startA, uint32_t startB, uint32_t endA, uint32_t endB, differin_t a, differin_t b);
    void close();

    CVoteSync *sync_ = nullptr;
    uint64_t serial_ = 0;
    std::vector<uint32_t> borders_; /* four for a part: starts in A and B, ends in A and B */
    std::vector<differin_t> differences_;
};

/* The same by words; words that agree are parts of their own with an empty differing stretch. */
class QV_EXPORT CGetWSync : public CGetVSync {
public:
    CGetWSync() = default;
    explicit CGetWSync(CVoteSync &sync);

    static void mergeWRes(CVoteSync *sync); /* marks the words */
    static void signWord(tagHASH *ranges, const CVoteRes &result, uint32_t object);

protected:
    void makemergeWarray();
};

/* The same by whole words that differ. */
class QV_EXPORT CGetVWSync : public CGetWSync {
public:
    CGetVWSync() = default;
    explicit CGetVWSync(CVoteSync &sync);
};

/* The links between result A and result B. Both must stay as they are while this refers to them. Objects behind the last
 * line end belong to no line and have no partners. */
class QV_EXPORT CVoteSync {
public:
    /* Of mergePD: 1 judge the text layer, 2 join it with the recognised text. */
    static INT_THRESHOLD &PD_Checker_CP;

    CVoteSync() = default;
    CVoteSync(const CVoteSync &) = delete;
    CVoteSync &operator=(const CVoteSync &) = delete;

    void Syncronize(const CVoteRes *a, const CVoteRes *b);
    void Differ();
    /* Takes words that both read alike apart from their neighbours, and compares again. */
    void PartEqualWords();
    /* Both at once; the times are clock ticks. */
    void MakeDifferences(CVoteRes *a, CVoteRes *b, int32_t *syncTime, int32_t *totalTime);
    /* A is a text layer, whose boxes may lie beside the ink: such lines are linked by their characters. */
    void SynchronizePDF(const CVoteRes *a, const CVoteRes *b);
    void Free();

    /* The steps, for links that are put together from old and new ones. */
    void Initialize(const CVoteRes *a, const CVoteRes *b);
    void SyncronizeFrom(uint32_t firstA, uint32_t countA, uint32_t firstB, uint32_t countB);
    void Append(const CVoteSync &source, uint32_t firstA, uint32_t countA, uint32_t firstB, uint32_t countB);
    void CloseSynchronize();
    void DifferFrom(uint32_t firstA, uint32_t endA, uint32_t firstB, uint32_t endB);
    void Prepare4Get();

    const CVoteRes *GetResultA() const { return resultA_; }
    const CVoteRes *GetResultB() const { return resultB_; }
    /* The links of one result's objects; `other` receives the other result. */
    const CVSyncArray &GetArray(const CVoteRes *result, const CVoteRes **other = nullptr) const;
    CVSyncArray &GetArray(const CVoteRes *result, const CVoteRes **other = nullptr);

    /* Lines of a result: their number, first objects and boxes. */
    uint32_t GetLineNum(const CVoteRes *result) const { return uint32_t(GetLineRects(result).size()); }
    const std::vector<uint32_t> &GetLineStart(const CVoteRes *result) const { return side(result).lineStarts; }
    const std::vector<CVRect> &GetLineRects(const CVoteRes *result) const { return side(result).lineRects; }
    /* The line that holds an object; a result without line ends is one line. */
    void GetLine(const CVoteRes *result, uint32_t object, uint32_t *start, uint32_t *end, uint32_t *line) const;

    /* The partners in `other` of a run of objects of the other side: the first, and how far they reach. Without objects:
     * the gap between the partners of the neighbours. VOTE_NONE: no partner. */
    uint32_t GetSyncPairs(uint32_t first, uint32_t count, const CVoteRes *other, uint32_t &partners) const;
    /* Where the other result has the word that begins at an object, letter for letter; VOTE_NONE: nowhere. */
    uint32_t EqualWord(const CVoteRes *result, uint32_t first) const;
    /* Moves two cursors (object, partner) on while their links point at each other, at most `limit` steps. */
    uint32_t while_nodifferent(uint32_t &a, uint32_t &partnerA, uint32_t endA, uint32_t &b, uint32_t &partnerB,
                               uint32_t endB, uint32_t limit) const;

    /* Made when first asked for, valid until the links change. */
    operator CGetVSync &();
    operator CGetWSync &();
    operator CGetVWSync &();

    /* The rule for a link: the boxes share at least half of the smaller one. */
    static bool IsRectsOverlapped(const CVRect *a, const CVRect *b);

private:
    struct Side {
        CVSyncArray links;
        std::vector<uint32_t> lineStarts;
        std::vector<CVRect> lineRects;
        uint32_t linesEnd = 0;            /* behind the last line's last object */
        std::vector<uint32_t> byLeft;     /* the objects of each line by their left edge */
        std::vector<uint16_t> widest;     /* object of each line */
        std::vector<uint8_t> order;       /* DIFF_..._ORDER bits of every object, from the links alone */

        void findLines(const CVoteRes &result);
        uint32_t lineEnd(uint32_t line) const;
        uint32_t lineOf(uint32_t object) const; /* the last line that begins at or before it */
    };

    const Side &side(const CVoteRes *result) const { return result == resultA_ ? a_ : b_; }
    static void link(Side &from, const CVoteRes &result, const Side &to, const CVoteRes &other, uint32_t first,
                     uint32_t count);
    std::vector<bool> NormSynchBorders(const CVoteRes *result) const; /* lines whose boxes lie beside the other's */
    void DifferinOrder();
    void CloseLink(uint32_t firstA, uint32_t endA, uint32_t firstB, uint32_t endB);
    void dropViews();

    const CVoteRes *resultA_ = nullptr, *resultB_ = nullptr;
    Side a_, b_;
    std::unique_ptr<CGetVSync> objects_;
    std::unique_ptr<CGetWSync> words_;
    std::unique_ptr<CGetVWSync> differingWords_;
};

/* Gives the objects of A the boxes of their partners where both engines read the same and A's engine guessed. */
ZOVAPI void NesksGoodLetterBox2Shape(CVoteSync *sync);

/* Sets the doubt of every object from how far the engines agree: 0 to 90 in steps of 10. `third` may be null. */
ZOVAPI void SetConfidenceLevel(CVoteSync *sync, CVoteRes *third);
ZOVAPI void SetConfidenceForTwoEngines(CVoteSync *sync);
ZOVAPI void SetConfidenceForThreeEngines(CVoteSync *sync, CVoteSync *withThird);
/* 3 equal, 2 one character that occurs in the other text, 1 partly equal, 0 different. */
ZOVAPI int32_t CompareCodes(const CVoteRes *x, const CVoteRes *y, uint32_t startX, uint32_t lengthX, uint32_t startY,
                            uint32_t lengthY);

/* ---- agents ---- */

/* One proposal. What it does with the `count` objects from `first` on:
 *   sourceFirst 0, sourceCount 0                        only marks them
 *   sourceCount not VOTE_NONE                           replaces them by objects of the source result; none: deletes them
 *   sourceCount VOTE_NONE                               replaces them by `object` with its text; without text: deletes them
 * `flags` are toggled on the object before `first`. */
class QV_EXPORT CVAgentObj {
public:
    CVAgentObj() = default;
    explicit CVAgentObj(const CVoteObj &object) : object(object) {}

    bool IsMark() const { return sourceFirst == 0 && sourceCount == 0; }
    bool HasText() const { return textStart != VOTE_NONE; }
    /* Objects that take the place of the `count` old ones. */
    uint32_t NewObjNum() const { return HasText() ? 1 : sourceCount == VOTE_NONE ? 0 : sourceCount; }

    uint32_t first = VOTE_NONE, count = 0;
    uint32_t sourceFirst = VOTE_NONE, sourceCount = 0;
    uint32_t textStart = VOTE_NONE, textLength = 0; /* in the agent's changed string */
    CVoteObj object;
    uint32_t flags = 0;     /* VOTE_FLAG */
    uint32_t agents = 0;    /* bits of those who made it or passed it on */
    bool accepted = false;  /* it was applied */
    bool fromThird = false; /* the source is the third engine's result, not the agent's other one */
};

/* Base of all agents. A new agent sets its name, implements DoAgent and adds proposals with the three Add methods. */
class QV_EXPORT CVoteAgent {
public:
    explicit CVoteAgent(const char *name = "") : name_(name) {}
    CVoteAgent(const CVoteAgent &) = default;
    CVoteAgent &operator=(const CVoteAgent &) = default;
    virtual ~CVoteAgent() = default;

    /* Looks at `result`, one of the two results of `sync`, and proposes repairs. Sets result_ and other_ first; see
     * Begin. True when it ran. */
    virtual bool DoAgent(CVoteSync &sync, CVoteRes *result);
    /* Forgets results and proposals; bit and name stay. */
    virtual void Free();
    /* The links of the result that DoAgent gets next with a third engine's result; null without one. */
    virtual void setExternalSynch(const CVoteSync *) {}

    void AddObjFromRes(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount, uint32_t flags,
                       bool fromThird);
    void AddObj(uint32_t first, uint32_t count, const uint16_t *text, uint32_t length, const CVoteObj &object,
                uint32_t flags);
    /* A stretch that the agent remembers; it is never applied. */
    void AddDNObjFromRes(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount);

    /* Becomes the proposals of `base` and `other`; where they overlap, those of `other` win. */
    void LMerge(const CVoteAgent &base, const CVoteAgent &other);
    /* The same for a second agent that worked on the result which the first one's proposals gave. */
    void OrderedMerge(CVoteAgent first, const CVoteAgent &second);

    const char *GetAgentName() const { return name_; }
    uint32_t GetBit() const { return bit_; }
    void SetBit(uint32_t bit) { bit_ = bit; }
    const CVoteRes *GetResult() const { return result_; }
    const CVoteRes *GetOther() const { return other_; }

    bool IsEmpty() const { return proposals_.empty() && remembered_.empty(); }
    uint32_t GetObjNum() const { return uint32_t(proposals_.size()); }
    uint32_t GetDNObjNum() const { return uint32_t(remembered_.size()); }
    std::vector<CVAgentObj> &GetAgentArray() { return proposals_; }
    const std::vector<CVAgentObj> &GetAgentArray() const { return proposals_; }
    const std::vector<CVAgentObj> &GetDNArray() const { return remembered_; }
    CVAgentObj *GetObj(uint32_t i) { return &proposals_[i]; }
    const CVAgentObj *GetObj(uint32_t i) const { return &proposals_[i]; }
    CVAgentObj &ObjElementAt(uint32_t i) { return proposals_[i]; }
    CVAgentObj GetObjAt(uint32_t i) const { return proposals_[i]; }
    const CVAgentObj *GetDNObj(uint32_t i) const { return &remembered_[i]; }
    CVAgentObj &ObjDNElementAt(uint32_t i) { return remembered_[i]; }

    const CVoteString &GetChangedString() const { return changed_; }
    /* A proposal's own text; null when it has none. */
    const uint16_t *GetString(uint32_t i) const;
    uint16_t GetStringAt(uint32_t i) const { return changed_[proposals_[i].textStart]; }
    uint16_t &ElementAt(uint32_t i) { return changed_[proposals_[i].textStart]; }

protected:
    /* Names the result to correct and the other one of `sync`; answers the links of the first. */
    CVSyncArray &Begin(CVoteSync &sync, CVoteRes *result);

    std::vector<CVAgentObj> proposals_;
    std::vector<CVAgentObj> remembered_; /* the DN list */
    CVoteString changed_;
    const CVoteRes *result_ = nullptr, *other_ = nullptr;

private:
    uint32_t bit_ = 0;
    const char *name_;
};

/* Helpers of the agents. */
ZOVAPI bool IsElement(const uint32_t *items, uint32_t count, uint32_t value);
/* Whether one of the texts, which end with 0, has exactly these characters. */
QV_EXPORT bool IsElement(const uint16_t *const *texts, uint32_t count, const uint16_t *text, uint32_t length);
/* The partners of a run of objects, counted up to 64; false when a link crosses others. */
ZOVAPI bool GetSyncObjs(const CVSyncArray *links, uint32_t first, uint32_t count, uint32_t *partner,
                        uint32_t *partners);
QV_EXPORT bool GetSyncObjs(const CVSyncArray *links, uint32_t *partner, uint32_t *partners, uint32_t first,
                           uint32_t count);
/* Mean height of objects; of more than five without the lowest and the highest eighth. */
ZOVAPI uint32_t averageHeighinLine(uint32_t &lowest, uint32_t &highest, const CVoteObj *objects, uint32_t count);
/* Adds the partners of some objects to a sorted list; true when there was a new one. */
ZOVAPI bool collectLCindexes(const std::vector<uint32_t> &objects, std::vector<uint32_t> &partners,
                             const tagHASH *ranges, const uint32_t *items);

/* The four agents. Null while one is not available. */
ZOVAPI CVoteAgent *CreateLinkAgent(void);
ZOVAPI CVoteAgent *CreateRejectAgent(void);
ZOVAPI CVoteAgent *CreateQuotesAgent(void);
ZOVAPI CVoteAgent *CreateSpellAgent(void);
ZOVAPI void DestroyAgent(CVoteAgent *agent);

/* What the agents share: its memory of a page, and all of it. */
ZOVAPI void FreeExperts(void);
ZOVAPI void FreeExpertsAll(void);

/* ---- the decision ---- */

class CVAgentManager;

class QV_EXPORT CVSuperior {
public:
    virtual ~CVSuperior() = default;

    /* Links repaired results again: only the stretches that an agent changed, the rest is taken over from `old`. agentA
     * changed result A, agentB result B; either may be null. False when an agent did not work on old's results. */
    static bool NewSynchronize(CVoteSync &sync, const CVoteRes &newA, const CVoteRes &newB, CVoteSync &old,
                               const CVoteAgent *agentA, const CVoteAgent *agentB);
    static bool IsAgentRepaire(const CVoteAgent &agent, uint32_t first, uint32_t count);
    /* Where a stretch of the old result lies in the repaired one. */
    static void CalcAgentRepaireNewPlace(const CVoteAgent &agent, uint32_t &first, uint32_t &count);
};

class QV_EXPORT CSuperior : public CVSuperior {
public:
    /* Joins the proposals of the last two agents. */
    class QV_EXPORT CVoting : public CVoteAgent {
    public:
        CVoting() : CVoteAgent("Decider.superior") {}
        bool DoAgent(CVoteSync &, CVoteRes *) override { return true; }
        /* `first` wins where both propose something. */
        bool DoDecide_A(CVoteSync &sync, CVoteAgent &first, CVoteAgent &second);
    };

    /* The vote: `out` is result A of `sync` with all repairs. `third` may be null. */
    virtual void Conduct_A(CVoteRes &out, CVAgentManager &manager, CVoteSync &sync, const CVoteRes *third);
    /* The agent's result with its proposals applied. */
    virtual bool CreateNewRes(CVoteAgent *agent, CVoteRes *out, const CVoteRes *third);
    virtual void Free() { decider_.Free(); }
    virtual const CVoteAgent &GetDecisions() const { return decider_; }
    /* Marks the letters of unknown words. */
    virtual ZOVERR SpellText(LETTER *letters, uint32_t count, uint8_t mode);

    virtual void SetSuggMode(bool all) { suggestAll_ = all; }
    virtual bool GetSuggMode() const { return suggestAll_; }
    virtual void SetCheckMode(bool all) { checkGoodWords_ = all; } /* also words without a suspect letter */
    virtual bool GetCheckMode() const { return checkGoodWords_; }
    virtual void SetSuggestion(bool on) { suggest_ = on; }
    virtual bool GetSuggestion() const { return suggest_; }
    virtual void EnableSpellText(bool on) { spell_ = on; }
    virtual bool GetSpellEnabled() const { return spell_; }
    virtual void SetImage(HIMG image) { image_ = image; }
    virtual void SetCheck(HCHK check) { check_ = check; }
    virtual void SetMaxSuggNum(int32_t count) { suggestions_ = count; }
    virtual int32_t GetMaxSuggNum() const { return suggestions_; }

private:
    CVoting decider_;
    bool suggestAll_ = false, suggest_ = true, spell_ = true, checkGoodWords_ = false;
    int32_t suggestions_ = 6;
    HIMG image_ = nullptr;
    HCHK check_ = nullptr;
};
ZOVAPI CSuperior *CreateSuperior(void);
ZOVAPI void DestroySuperior(CVSuperior *superior);

/* The agents, sorted by name without regard to case, and the superior. Agent i has bit 1 << i. */
class QV_EXPORT CVAgentManager {
public:
    explicit CVAgentManager(const char *home = ""); /* with all agents that are available */
    CVAgentManager(const CVAgentManager &) = delete;
    CVAgentManager &operator=(const CVAgentManager &) = delete;

    void Add(std::unique_ptr<CVoteAgent> agent); /* in place of one of the same name; null: none */
    void Remove(const char *name);
    uint32_t Find(const char *name) const;       /* VOTE_NONE: not there */
    uint32_t GetNum() const { return uint32_t(agents_.size()); }
    CVoteAgent &operator[](uint32_t i) { return *agents_[i]; }
    operator CSuperior &() { return superior_; }
    void FreeExperts() const { ::FreeExperts(); }
    void FreeExpertsAll() const { ::FreeExpertsAll(); }

    static int32_t Compare(const char *a, const char *b);

private:
    std::vector<std::unique_ptr<CVoteAgent>> agents_;
    CSuperior superior_;
};

#endif
#endif
