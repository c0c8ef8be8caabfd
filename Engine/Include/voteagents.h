/* The agents of the vote. Each looks at one kind of difference between two readings and proposes repairs:
 *
 *   CLinkAgent      words and letters that the engines read in another order
 *   CVAgentReject   letters that one engine could not read, where the other one could
 *   CVAgentQuotes   quotation marks, apostrophes and brackets, by whether they find their counterpart
 *
 * They are made by the Create functions of vote.h and run by the superior. */
#ifndef VOTEAGENTS_H
#define VOTEAGENTS_H

#include "voteexperts.h"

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

#endif
#endif
