// The one object behind all experts. Votes take turns, so nobody else uses it meanwhile.
#include "Vote/Link/answers.h"
#include "qvkit/voteexperts.h"

namespace {

std::unique_ptr<CVExperts> experts;

} // namespace

CVExperts::CVExperts() = default;
CVExperts::~CVExperts() = default;

CVExperts *GetExperts(void)
{
    if (!experts) {
        experts = std::make_unique<CVExperts>();
        experts->spell.loadOurDictionary();
    }
    return experts.get();
}

void FreeExperts(void)
{
    if (experts)
        experts->links.clear();
}

void FreeExpertsAll(void) { experts.reset(); }
