// The two entries of a converter module: what it offers, and the conversion.

#include <algorithm>
#include <cstring>
#include <new>

#include "atm.h"
#include "conversions.h"

ZOVAPI int32_t JTJGetInfo(uint32_t what, uint32_t index, char *text)
{
    if (what == CONV_COUNT)
        return int32_t(OFFERS.size());
    if (index >= OFFERS.size() || !text)
        return 0;
    const Offer &offer = OFFERS[index];
    const char *answer = what == CONV_NAME        ? offer.name
                         : what == CONV_CODE      ? offer.code
                         : what == CONV_EXTENSION ? offer.extension
                                                  : "";
    std::strcpy(text, answer);
    return 0;
}

ZOVAPI int32_t J3JT(const char *resultFile, const char *document, const char *code, CONV_PROGRESS progress,
                    TXTCONVERT *request, OUTDOCUMENT *outDocument, OUTPARAGRAPH *outParagraph,
                    OUTCHARACTER *outCharacter, OUTMARK *)
{
    const auto offer = std::find_if(OFFERS.begin(), OFFERS.end(),
                                    [code](const Offer &known) { return std::strcmp(known.code, code) == 0; });
    if (offer == OFFERS.end())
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
