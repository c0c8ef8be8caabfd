// The engine for Japanese, Chinese and Korean pages. It writes its own document and delivers no letters.
#pragma once

#include "Ground/entry_table.h"
#include "OCRMGR/engines/partner_modules.h"

ENTRY_TABLE(AsianEntries, ASIAN_ENTRIES);

class OAsian : public PartnerModule {
public:
    OAsian();
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override;
    ZOVERR LocateZones(HIMG image, const RECT *area);
    ZOVERR DetectSkew(HIMG image, int32_t *slope, int32_t *rotation);

protected:
    ZOVERR bind() override { return entries_.bind(handle_); }
    ZOVERR start(int32_t &version) override;
    void quit() override { entries_.AsianQuit(); }
    void forget() override { entries_ = {}; }

private:
    void prepare(ENGINE_PROGRESS_FN progress);

    AsianEntries entries_;
};
