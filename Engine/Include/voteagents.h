/* The agents of the vote. Each looks at one kind of difference between two readings and proposes repairs:
 *
 *   CVAgentReject   letters that one engine could not read, where the other one could
 *   CVAgentQuotes   quotation marks, apostrophes and brackets, by whether they find their counterpart
 *
 * They are made by the Create functions of vote.h and run by the superior. */
#ifndef VOTEAGENTS_H
#define VOTEAGENTS_H

#include "voteexperts.h"

#ifdef __cplusplus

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
