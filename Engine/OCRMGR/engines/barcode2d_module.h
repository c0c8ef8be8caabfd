// Two-dimensional bar codes. The kit behind it reads image files and gives bytes: each zone goes to it as a file, and the
// letters are made here, one for each byte.
#pragma once

#include "Ground/entry_table.h"
#include "OCRMGR/engines/partner_modules.h"

ENTRY_TABLE(FcsEntries, FCS_ENTRIES);

class O2DBar : public PartnerModule {
public:
    O2DBar();
    ZOVERR start_up() override;
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override;

protected:
    ZOVERR bind() override;
    ZOVERR start(int32_t &version) override;
    void quit() override { entries_.FcsApiClose(); }
    void forget() override { entries_ = {}; }

private:
    struct Zone;
    ZOVERR read_zone(const Zone &zone, STATISTIC &counts, ENGINE_LETTER_FN collect);
    ZOVERR load_zone(const Zone &zone);
    ZOVERR deliver_code(const Zone &zone, int32_t number, STATISTIC &counts, ENGINE_LETTER_FN collect);
    ZOVERR deliver_damaged(const Zone &zone, int32_t number, STATISTIC &counts, ENGINE_LETTER_FN collect);

    FcsEntries entries_;
};
