#include "ATMTXT/intermediate/result_page.h"

#include <algorithm>
#include <iterator>

#include "zovcore.h"

namespace icf {

namespace {

constexpr const char *NUMBERS[] = {"BNP", "NTB", "BBT", "EBT", "ITO",     "ITF", "BUL", "EUL", "SFS", "SFF",
                                   "SNL", "HNL", "FNL", "CEL", ATM_RULES, "NEC", "NCR", "BCL", "ECL"};

Record read_record(AtmReader &reader, const std::string &tag)
{
    Record record{};
    tag.copy(record.tag, 3);
    if (tag == "ZOV") {
        record.code = reader.GetLetter().code;
    } else if (tag == "SHL") {
        record.code = reader.GetHyphen().code;
    } else if (tag == "APO") {
        const AtmZone zone = reader.GetZone();
        record.fields = {
            zone.kind,          zone.rect.left,    zone.rect.top,       zone.rect.right,      zone.rect.bottom,
            zone.adjusted.left, zone.adjusted.top, zone.adjusted.right, zone.adjusted.bottom, zone.seq};
    } else {
        record.fields = reader.GetNumbers();
    }
    return record;
}

bool is_known(const std::string &tag)
{
    return tag == "ZOV" || tag == "SHL" || tag == "APO" ||
           std::find(std::begin(NUMBERS), std::end(NUMBERS), tag) != std::end(NUMBERS);
}

} // namespace

bool read_page(AtmReader &reader, ResultPage &page, const std::function<void()> &progress)
{
    std::string tag = reader.GetTag();
    if (tag.empty())
        return false;
    if (tag != "PDT")
        throw AtmError{ZovSetError(ZOV_TXT_RESULT_FILE, 0, "There is a wrong command sequence in the ATM file")};
    page.header = reader.GetPage();
    page.records.clear();
    for (tag = reader.GetTag(); tag != "EOP"; tag = reader.GetTag()) {
        progress();
        if (tag.empty() || tag == "PDT")
            throw AtmError{ZovSetError(ZOV_TXT_RESULT_FILE, 0, "There is a wrong command sequence in the ATM file")};
        if (is_known(tag)) {
            page.records.push_back(read_record(reader, tag));
        } else if (tag == ATM_CLEARED) {
            page.header.cleared.push_back(reader.GetCleared());
        } else {
            ZovTrace(TRACE_LINE | TRACE_DETAIL, "Unknown command: \"%s\"\n", tag.c_str());
            reader.SkipRecord();
        }
    }
    reader.SkipRecord();
    return true;
}

} // namespace icf
