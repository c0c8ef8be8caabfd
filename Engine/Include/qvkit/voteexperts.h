/* What the agents of the vote know about characters and words.
 *
 *   CVChrExpert     what kind of characters a word is made of
 *   CVSpellExpert   whether a dictionary knows a word, also a divided, bracketed or compound one
 *   CVLinkExpert    which of two engines read a stretch in the right order
 *
 * They are made on the spot. Behind them stand word lists that are read once and kept until FreeExpertsAll, and the orders
 * that were worked out, until FreeExperts. Texts are internal codes. One vote uses them at a time. Status codes are thrown as tagZOVERR.
 */
#ifndef VOTEEXPERTS_H
#define VOTEEXPERTS_H

#include "qvkit/vote.h"

#ifdef __cplusplus

#include <map>

/* ---- characters ---- */

/* Counts of a word's characters. */
struct wc {
    uint32_t letters = 0, digits = 0, ones = 0; /* a one counts as a digit too */
    uint32_t rejects = 0;
    uint32_t stops = 0, commas = 0, brackets = 0, hyphens = 0, underscores = 0;
    uint32_t dollars = 0, euros = 0; /* pounds count as dollars */
    uint32_t cyrillic = 0, greek = 0, accented = 0; /* these are letters too; accented without i, j and s */
    uint32_t slashes = 0;
};

class QV_EXPORT CVChrExpert {
public:
    static bool IsUpper(uint16_t code);
    static bool IsLower(uint16_t code);
    static bool IsDigit(uint16_t code);
    static bool IsPunct(uint16_t code);
    static bool IsAlpha(uint16_t code);
    static bool IsAlphaNumeric(uint16_t code) { return IsAlpha(code) || IsDigit(code); }

    static void MapWord(const uint16_t *codes, uint32_t count, wc &counts);
    static bool containAccentedLetter(const uint16_t *codes, uint32_t count, int32_t language);

    /* The letters that a language has beyond its script's own, ended by 0. None for a language that does not exist. */
    static const uint16_t *getAccentedLetters(int32_t language);
    static bool isAccentedLetter(uint16_t code, int32_t language);
    /* Letters of the language that differ from this one in the accent only. */
    static std::vector<uint16_t> collectSimilarAccents(uint16_t code, int32_t language);
};

/* ---- words ---- */

/* A list of words from a file beside the library, with the number of the line that each came from. */
class QV_EXPORT CVDictArray {
public:
    /* Lines are "word" or "flags word" in Windows ANSI; comments begin with two slashes. Flags add forms of the word:
     * 1 capitals, 2 small letters, 4 's, 8 s, 16 all this without its last letter too. False: the file cannot be read. */
    bool BuildOurDict(const std::string &file);
    uint32_t Find(const uint16_t *codes, uint32_t length) const; /* the line, VOTE_NONE */
    uint32_t GetNum() const { return uint32_t(words_.size()); }

private:
    void ConvAndIns(const std::string &word, uint32_t line, const EXPORTSET &set);

    std::map<std::vector<uint16_t>, uint32_t> words_;
};

/* The checks of single words. `language` receives the language of the dictionary that knows the word: 0 a list of the
 * vote's own, -3 a dictionary without a language, -1 none. */
class QV_EXPORT CSpellExp {
public:
    bool loadOurDictionary(); /* false: a list is missing */
    void SetCheck(HCHK check) { check_ = check; }

    /* The dictionaries of the languages that the zone names, or all. */
    bool isGoodWord(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes, uint32_t length);
    /* The same also without the hyphen at a place; 0 none. */
    bool isGoodHyphen(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes, uint32_t length,
                      uint32_t hyphen);
    /* Words joined by hyphens and slashes, with brackets around them or inside. */
    bool isGoodHyphenWord(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes, uint32_t length);
    bool CheckInOurDict(int32_t &language, const uint16_t *codes, uint32_t length) const;
    /* Whether this is one of the short words that are everywhere: 2 surely, 1 perhaps, 0 no. */
    uint32_t mayGoodCurtWord(int32_t &language, const uint16_t *codes, uint32_t length) const;

    /* Without punctuation at both ends; without full stops and commas. */
    static const uint16_t *removePuctuations(const uint16_t *codes, uint32_t &length);
    static const uint16_t *removePeriods(const uint16_t *codes, uint32_t &length);

private:
    bool checkHyphenFragment(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes, uint32_t length);
    bool checkParenthesesFragment(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes, uint32_t length);

    HCHK check_ = nullptr;
    std::u16string unicode_;
    CVDictArray ourWords_, curtWords_;
};

/* Checks words of results. A word is given as objects of a result, or as a text that would stand in their place. */
class QV_EXPORT CVSpellExpert {
public:
    explicit CVSpellExpert(const CVoteRes &result);

    /* Of the last word that was checked; see CSpellExp. */
    int32_t GetLanguage() const { return language_; }

    /* `lineEnd`: where in the text a line ends behind a hyphen, 0 nowhere. */
    bool CheckWord(const CVoteRes &result, uint32_t first, uint32_t count);
    bool CheckWord(const CVoteRes &result, uint32_t first, const uint16_t *codes, uint32_t length, uint32_t lineEnd);
    /* Also compounds. */
    bool CheckHyphenWord(const CVoteRes &result, uint32_t first, uint32_t count);
    bool CheckHyphenWord(const CVoteRes &result, uint32_t first, const uint16_t *codes, uint32_t length,
                         uint32_t lineEnd);
    uint32_t CheckCurtWord(const CVoteRes &result, uint32_t first, uint32_t count); /* see mayGoodCurtWord */

    /* The last character before a line end inside the word, counted from its start; 0 none. */
    static uint32_t searchLEHyphen(const CVoteRes &result, uint32_t first, uint32_t count);
    /* Whether A has the same word as B but for accents that B's language has. */
    static bool possibleSameWord(const CVoteRes &a, uint32_t firstA, uint32_t countA, const CVoteRes &b,
                                 uint32_t firstB, uint32_t countB);

    /* The good words, one behind the other, that differ from this one by accents which the language of the word's place
     * lacks; answers their number. `compound` allows what CheckHyphenWord does. */
    uint32_t searchCorrectAccentedWord(CVoteString &found, const CVoteRes &result, uint32_t first, bool compound,
                                       const uint16_t *codes, uint32_t length, int32_t language, uint32_t lineEnd);
    /* The same for a word of a linked result, checked in its partners' place. */
    uint32_t searchCorrectAccentedWord(CVoteString &found, bool compound, const CVoteSync &sync,
                                       const CVoteRes &result, uint32_t first, uint32_t count);

    /* Counts of the words in a stretch. Letter words and digit words are good words of letters and of digits, with at
     * most one other character; long words have 4 characters and more, short ones 2 or 3. */
    struct QV_EXPORT CVChrStat {
        uint32_t codes = 0, letters = 0, digits = 0, words = 0;
        uint32_t shortGood = 0, longGood = 0;
        uint32_t letterWords = 0, longLetterWords = 0, shortLetterWords = 0, digitWords = 0;

        void DoChrStat(const CVoteRes &result, uint32_t first, uint32_t count);
    };

private:
    struct Place;
    uint32_t swapAccents(CVoteString &found, const Place &place, std::vector<uint16_t> word,
                         const std::vector<std::vector<uint16_t>> &alternatives);

    int32_t language_ = -1;
};

/* ---- orders ---- */

class CLinkExp;

/* What two engines read in different orders, and the order that fits the page better. Sides: 1 result A, 2 result B. An
 * order lists objects by their old numbers; objects that are deleted are left out, and those that come in from the other
 * side have lists of their own. Valid until FreeExperts. */
class QV_EXPORT CVLinkExpert {
public:
    CVLinkExpert(const CGetVSync &view, uint32_t part);

    /* 0 both orders may stay, 1 A's is right, 2 B's is, -1 neither. The lists receive the new order of the wrong side with
     * its word and line ends: the first entry changes those of the object before the stretch, the others are the ends of
     * each object. */
    int32_t WhichIndexOrderGood(std::vector<uint32_t> &order, std::vector<uint32_t> &ends) const;
    void GetIndex(int32_t side, std::vector<uint32_t> &order) const;
    void GetPrevFlag(int32_t side, std::vector<uint32_t> &ends) const;

    struct Insertion {
        uint32_t position;                 /* before this object */
        uint32_t sourceFirst, sourceCount; /* objects of the other side */
        uint32_t flags;                    /* to change on the last of them */
    };
    struct Deletion {
        uint32_t first, count;
    };
    /* Both in the order of their places. */
    uint32_t GetInsertNum(int32_t side) const;
    uint32_t GetDeleteNum(int32_t side) const;
    bool GetInsert(int32_t side, uint32_t number, Insertion &insertion) const;
    bool GetDelete(int32_t side, uint32_t number, Deletion &deletion) const;

    /* Who reads the better words in the differing parts that the stretch touches. */
    struct Words {
        const CVoteRes *result; /* that reads them better, or A */
        uint32_t first, count, otherFirst, otherCount;
    };
    uint32_t CheckWordOn() const; /* how many parts there are */
    bool BetterWords(uint32_t number, Words &words) const; /* false: neither is better */

    void Free(); /* forgets the order, but not that it was worked out */

private:
    CLinkExp *link_;
};

/* What stands behind the experts, made when first asked for. */
class QV_EXPORT CVExperts {
public:
    CVExperts();
    ~CVExperts();
    CVExperts(const CVExperts &) = delete;
    CVExperts &operator=(const CVExperts &) = delete;

    CSpellExp spell;
    std::map<std::pair<uint64_t, uint32_t>, std::unique_ptr<CLinkExp>> links; /* by view and part */
};
ZOVAPI CVExperts *GetExperts(void);

#endif
#endif
