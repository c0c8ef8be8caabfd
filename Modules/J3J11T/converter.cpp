// The two entries of a converter module: what it offers, and the conversion.

#include <new>

#include "atm.h"
#include "conversions.h"
#include "offers.h"

ZOVAPI int32_t JTJGetInfo(uint32_t what, uint32_t index, char *text) { return tell_offer(OFFERS, what, index, text); }

ZOVAPI int32_t J3JT(const char *resultFile, const char *document, const char *code, CONV_PROGRESS progress,
                    TXTCONVERT *request, OUTDOCUMENT *outDocument, OUTPARAGRAPH *outParagraph,
                    OUTCHARACTER *outCharacter, OUTMARK *)
{
    const Offer *const offer = find_offer(OFFERS, code);
    if (!offer)
        return ZOV_TXT_UNAVAILABLE;
    try {
        return int32_t(offer->write({resultFile, document, request ? request->ATMName : resultFile,
                                     request ? request->DocName : document, progress, *outDocument, *outParagraph,
                                     *outCharacter}));
    } catch (const AtmError &error) {
        return int32_t(error.code);
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    }
}
