#include "Vote/word_looks.h"

#include "Vote/TextLayer/text_alignment.h"
#include "qvkit/voteexperts.h"

namespace voting {

bool is_code(Codes word)
{
    const auto is_letter = CVChrExpert::IsAlpha;
    const auto first = std::find_if(word.begin(), word.end(), is_letter);
    const auto end = std::find_if(word.rbegin(), word.rend(), is_letter).base();
    return std::any_of(word.begin(), word.end(), CVChrExpert::IsDigit) ||
           (first < end && !std::all_of(first, end, is_letter));
}

bool are_alike(Codes a, Codes b)
{
    constexpr size_t PERCENT = 60;
    const TextMarks marks = align_texts(a.data(), uint32_t(a.size()), b.data(), uint32_t(b.size()));
    return 100 * size_t(std::count(marks.a.begin(), marks.a.end(), '.')) >= PERCENT * std::max(a.size(), b.size());
}

bool has_doubts(const CVoteRes &result)
{
    return std::any_of(result.GetObjs(), result.GetObjs() + result.GetObjNum(),
                       [](const CVoteObj &object) { return object.ownDoubt; });
}

} // namespace voting
