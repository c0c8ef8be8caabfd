/* The agents of the vote. Each looks at one kind of difference between two readings and proposes repairs:
 *
 *   CLinkAgent      words and letters that the engines read in another order
 *   CVAgentReject   letters that one engine could not read, where the other one could
 *   CVAgentQuotes   quotation marks, apostrophes and brackets, by whether they find their counterpart
 *   CVAgentSpell    words, numbers and word ends, by dictionaries, by what looks right, and by a third engine
 *
 * They are made by the Create functions of vote.h and run by the superior. */
#ifndef VOTEAGENTS_H
#define VOTEAGENTS_H

#include "qvkit/voteexperts.h"

#ifdef __cplusplus

class QV_EXPORT CLinkAgent : public CVoteAgent {
public:
    CLinkAgent() : CVoteAgent("Link.agent") {}
    bool DoAgent(CVoteSync &sync, CVoteRes *result) override;
    void Free() override;

    /* The objects [first, first + count) become those of the list, each with its word and line ends. Where the other
     * engine read a good word and this one, out of order, a bad one, the good one is taken. */
    void changeOrderinRes(uint32_t first, uint32_t count, const std::vector<uint32_t> &order,
                          const std::vector<uint32_t> &ends);
    /* The objects [first, first + count) in the order of a word of the other result. The first of the ends changes those
     * of the object before them. */
    void orderObjsIndexes(std::vector<uint32_t> &order, std::vector<uint32_t> &ends, uint32_t word, uint32_t wordCount,
                          uint32_t first, uint32_t count) const;
    /* Whether one of the objects has the first or the second mark. */
    static bool isKeep(const CVoteObj *objects, uint32_t count);

private:
    struct Item;
    void rebuild(const CVLinkExpert &link, int32_t side, uint32_t first, const std::vector<uint32_t> &order,
                 const std::vector<uint32_t> &ends);
    bool tearsWord(uint32_t first, uint32_t count, const std::vector<uint32_t> &order) const;
    void compareWords(const CVLinkExpert &link);
    bool makesBetterWords(const std::vector<uint32_t> &order, const std::vector<uint32_t> &ends, uint32_t first,
                          uint32_t count) const;
    void addRun(std::vector<Item> &items, const uint32_t *order, const uint32_t *ends, uint32_t count) const;
    uint32_t addWord(std::vector<Item> &items, uint32_t object, uint32_t first, uint32_t at, uint32_t end) const;
    void changeEnds(uint32_t behind, uint32_t ends);

    CVoteSync *sync_ = nullptr;
};

class QV_EXPORT CVAgentReject : public CVoteAgent {
public:
    CVAgentReject() : CVoteAgent("Reject.agent") {}
    bool DoAgent(CVoteSync &sync, CVoteRes *result) override;

    /* The most frequent width and height of a zone's letters, at most 255; 65535 for a zone without letters. */
    static void AverageSize(const CVoteRes *result, uint16_t &width, uint16_t &height, uint16_t zone);

private:
    struct Run;
    struct Progress;
    void dropSpeck(uint32_t object, Progress &progress);
    bool takeRead(uint32_t object, uint32_t end, Progress &progress);
    bool isOfSpecks(const Run &run, uint16_t zone);
    uint8_t takeEnds(const Run &run);
    bool close(Run &run) const;
    bool isSmall(const CVoteObj &object, uint16_t zone);

    const CVSyncArray *links_ = nullptr, *back_ = nullptr;
    std::map<uint16_t, SIZE> usual_; /* letter sizes by zone */
};

class QV_EXPORT CVAgentQuotes : public CVoteAgent {
public:
    enum Choice { OWN = 0, OTHER = 1, UNDECIDED = 2 };
    /* Objects of the result and of the other one that a choice is about. */
    struct Range {
        uint32_t first, count, otherFirst, otherCount;
    };

    CVAgentQuotes() : CVoteAgent("Quotes.agent") {}
    bool DoAgent(CVoteSync &sync, CVoteRes *result) override;

    static bool IsQuotes(uint16_t code);
    static bool IsParanthesis(uint16_t code) { return IsOpeningPar(code) || IsClosingPar(code); }
    static bool IsOpeningPar(uint16_t code);
    static bool IsClosingPar(uint16_t code);
    static bool IsPair(uint16_t a, uint16_t b); /* two brackets of one kind, in either order */
    static uint32_t IsParorQuotes(const uint16_t *codes, uint32_t length); /* the first mark: 1 quote, 2 bracket */
    /* Whether a quotation can open or close at an object. */
    static bool IsOpening(const CVoteRes &result, uint32_t object);
    static bool IsClosing(const CVoteRes &result, uint32_t object);

    /* The object with the counterpart of a mark, in the direction +1 or -1; VOTE_NONE: none, or too many marks. */
    static uint32_t FindQuotes(const CVoteRes &result, uint32_t object, int32_t direction, uint16_t a, uint16_t b);
    static uint32_t FindParanthesis(const CVoteRes &result, uint32_t object, int32_t direction);

private:
    void settle(uint32_t object, uint32_t partner, uint32_t &free);
    Choice Doquotes(uint32_t object, uint32_t partner, Range &range) const;
    Choice DoDoubleQuotes(uint32_t object, Range &range) const;
    bool InsertApo(uint32_t object, Range &range) const;
    Choice matchQuotes(uint32_t object, uint32_t partner, int32_t direction) const;
    Choice DoParanthesis(uint32_t object, uint32_t partner, Range &range) const;
    bool isGoodLetterWord(uint32_t object) const;

    uint16_t code(uint32_t object) const { return result_->GetVoteString()[(*result_)[object].start]; }
    uint16_t otherCode(uint32_t object) const { return other_->GetVoteString()[(*other_)[object].start]; }

    const CVSyncArray *links_ = nullptr, *back_ = nullptr;
};

/* How a stretch of objects differs from another result; the fields count objects. */
struct wco {
    uint32_t texts = 0, ends = 0, orders = 0, alone = 0; /* other text, other word end, out of order, no partner */
    uint32_t kept = 0, lineEnds = 0;                     /* with the first or second mark; at a line's end */
    uint32_t firstEnd = VOTE_NONE;                       /* the first object with another word end */
    uint32_t endGap = 0, width = 0, gap = 0; /* mean gap behind those with another word end, width, gap inside words */
};

namespace voting::spell {
struct Run;
struct Side;
struct Word;
struct Case;
} // namespace voting::spell

/* Asks one rule after another about each word that differs, until one settles it; then looks over the page's lines. */
class QV_EXPORT CVAgentSpell : public CVoteAgent {
public:
    CVAgentSpell() : CVoteAgent("Spell.agent") {}
    bool DoAgent(CVoteSync &sync, CVoteRes *result) override;
    void setExternalSynch(const CVoteSync *sync) override { external_ = sync; }

    /* Whether a text is a well-formed number. `before` characters lie in front of it; months and the like among them
     * tell what the number is. */
    static bool IsGoodDigit(const uint16_t *codes, uint32_t length, uint32_t before, bool useContext);
    /* Whether an object stands a little below the one before it, as an index does. */
    static bool IsIndexed(const CVoteRes &result, uint32_t first, uint32_t count);
    static void MapWordObj(const CVSyncArray &links, const CVoteRes &result, uint32_t first, uint32_t count,
                           wco &counts, uint32_t mostEnds = 16);

private:
    using Run = voting::spell::Run;
    using Side = voting::spell::Side;
    using Word = voting::spell::Word;
    using Case = voting::spell::Case;

    Side side(bool third = false) const; /* the result beside the other one or the third one */
    bool isGood(const CVoteRes &result, const Run &run) const;
    bool isSure(const Run &word) const; /* the better engine had no doubt */
    bool knowsLanguage() const;         /* the dictionaries know what it was sure about */
    void findAgreed();
    /* An object beside the word in hand that is linked with more than the source. */
    bool belongsElsewhere(uint32_t object, const Run &source, const Side &from) const;

    /* The rules about a word, in their order. True: the word is settled. */
    bool isOutOfReach(Case &word);
    bool mendAccents(Case &word);
    bool lookUp(Case &word);
    bool protectNumber(Case &word);
    bool mendForeignLetters(Case &word);
    bool mendFrenchCapital(Case &word);
    bool isConfirmed(Case &word);
    bool takeConfirmedEnds(Case &word);
    bool mendLine(Case &word);
    bool takeShortWord(Case &word);
    bool mendSize(Case &word);
    bool mendOneEnd(Case &word);
    bool hasOtherHalf(Case &word);
    bool mendEnds(Case &word);
    bool mendNumber(Case &word);
    bool mendCaseAndEnd(Case &word);
    bool standsBeside(const Word &mine, const Word &other) const;
    bool takeConfirmedWord(Case &word);
    bool mendFewLetters(Case &word);
    bool mendPunctuation(Case &word);
    bool takeGoodWord(Case &word);
    bool chooseGoodWord(Case &word);
    bool takeParts(Case &word);
    bool takeThirdWord(Case &word);
    uint32_t settle(uint32_t object);

    /* Proposals. An object is changed once, and a source is taken once. AddObjFromRes answers true when it replaced
     * something or nothing was wanted (source 0, 0); an insertion answers false. */
    bool AddObjFromRes(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount, uint32_t flags = 0,
                       bool fromThird = false);
    bool AddObj(uint32_t first, uint32_t count, const uint16_t *codes, uint32_t length, const CVoteObj &object,
                uint32_t flags = 0);
    void AddObjFromResIns(uint32_t first, uint32_t sourceFirst, uint32_t sourceCount, uint32_t flags);
    void insert(uint32_t first, uint32_t sourceFirst, uint32_t sourceCount, uint32_t flags, bool fromThird);
    bool splitAtProtected(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount, uint32_t flags,
                          bool fromThird);
    void toggle(uint32_t behind, uint32_t flags); /* the ends of the object before this one */
    void mark(uint32_t object);
    bool replace(const Run &run, const Run &source);
    bool takeWord(const Run &run, const Run &source); /* with the ends that it had */
    bool takeWordInPlace(const Run &source, const Run &otherwise);
    void DelSyncObjs(const Run &source);
    void SetFonttype(const CVoteRes *result, uint32_t first, uint32_t count, uint8_t style);
    void InheritFlags(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount);
    bool FindAgentObj2(uint32_t sourceFirst, uint32_t sourceCount, bool fromThird) const;
    bool FindAgentObj3(uint32_t sourceFirst, bool fromThird) const;

    /* Words. */
    bool IsGoodAccented(const Run &word, uint32_t &next);
    bool UpLowInSent(const Word &mine, const Word &other);
    bool IsInProperName(const CVoteRes &result, const Word &word) const;
    bool WordEndPunct(const Word &mine, const Word &other);
    static bool WordInLineEnd(const CVoteRes &result, const Run &word, std::vector<uint16_t> &codes, uint32_t most);
    bool FromHyphToHyph(const Word &mine, const Word &other);
    static bool ChangeHalfWordInLineEnd(const Side &from, const Run &word, Run &place, uint32_t &flags);
    bool CollectWordFromOthers(const Side &from, const Word &word, const Run &mine, uint32_t most, uint32_t &next);
    void putWord(const Run &place, const std::vector<uint16_t> &codes, bool endsLine);
    bool FirstisTooLong(const Run &word, uint32_t sourceFirst, const Side &from, uint32_t &next);
    bool DoCyrillicandGreek(const Case &word, uint32_t &next);
    bool RWeChars(const Word &mine, const Word &other);
    bool RSizeCorr(const Side &from, const Run &word, const Run &source, uint32_t &next, bool keepMine, bool narrow);

    /* Word ends. */
    bool DoWordEnd(Case &word);
    bool MoreSpace(Case &word, uint32_t otherEnds);
    bool joinMore(Case &word);
    bool takeSpacedText(Case &word, Run &partners);
    bool takeOtherWords(Case &word, const Run &partners);
    void splitAtCapitals(const Case &word);
    bool splitMore(Case &word, uint32_t otherEnds);
    bool OneSpace(Case &word);
    bool spaceInside(Case &word, const Word &mine);
    bool thirdReadsToo(const Case &word, const Word &mine);
    bool partLines(const Word &mine, const Word &first, const Word &second, bool firstGood, bool secondGood);
    bool takeTwoWords(const Case &word, const Word &mine, const Word &first, const Word &second);
    bool spaceBehind(Case &word, const Word &mine);
    bool standsApart(const Case &word, const Word &mine, const Word &next) const;
    bool mendLineEnds(const Word &mine, const Word &next, const Word &read, bool good, bool nextGood);
    bool PunctandSpace(uint32_t object, uint32_t count);
    bool SpaceAndPar(uint32_t object);

    /* Numbers. */
    bool YearAndMixedNumbers(const Run &word, uint32_t &next);
    static bool isBetterNumber(const Side &from, const Run &word, Run &place, Run &partners);
    bool IsGoodSyncDigit(const Side &from, const Run &word, uint32_t start, uint32_t &gap) const;
    bool BetterDigit(const Word &mine, const Word &other);
    bool RDollars(const Run &source);
    bool RNumbers(const Run &word, uint32_t source);
    bool isNumericLine(uint32_t object);

    /* Lines and the page. */
    bool GarbageLine(uint32_t object, uint32_t &next);
    bool IsGoodLine(const CVoteRes &result, const Run &line) const;
    bool IsBadLine(const Run &line) const;
    bool HyphenLine(const Word &mine, const Word &other);
    bool RPageEndNumber(const Run &word, uint32_t source);
    void PageSpecific();
    void InsertLine();
    void removeGarbage(const Run &piece, const Run &line, bool isLast);
    void MissingLine();
    bool Missings(const Run &missing, bool partial);
    uint32_t placeOfMissing(uint32_t object) const;
    bool MissingDropCap(uint32_t at, const Run &capital, bool fromThird);
    void MissingDropCapGlk();

    CVoteSync *sync_ = nullptr;
    const CVoteSync *external_ = nullptr;
    const CVSyncArray *links_ = nullptr, *back_ = nullptr, *toThird_ = nullptr, *fromThird_ = nullptr;
    const CVoteRes *third_ = nullptr;
    std::vector<std::pair<uint32_t, uint32_t>> takenLines_; /* by line of the other result: first object and count */
    std::vector<int8_t> numericLines_;                      /* 0 not known yet, 1 numeric, -1 not */
    std::vector<bool> replaced_, inserted_;                 /* objects with a proposal, and with one before them */
    std::vector<bool> agreed_, agreedThere_; /* objects of words that both results have alike: they stay as they are */
    uint32_t wordFirst_ = 0, wordEnd_ = VOTE_NONE; /* the word in hand */
    uint32_t protected_ = VOTE_NONE;               /* the full stop of a number */
    uint32_t previousOther_ = VOTE_NONE;
    bool cyrillicPage_ = false, doubts_ = false, knowsLanguage_ = true;
};

#endif
#endif
