// The omnifont engine.
#pragma once

#include "Ground/entry_table.h"
#include "OCRMGR/engines/module.h"
#include "img.h"

class OCore : public OModule {
public:
    OCore();

    ZOVERR start_up() override;
    ZOVERR shut_down() override;
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override;
    ZOVERR DefaultSettings() override;

    // Before the first start.
    void SetResolver(ENGINE_RESOLVER resolver, uint16_t word);
    // Every module starts with the languages enabled now.
    ZOVERR SetLanguage();
    // Clears the flags of languages that the engine cannot read here.
    ZOVERR NarrowLanguages(uint32_t *languages);

    // Begins with a copy of a page whose zones are complete, if it reads them all. It must stay until Forget().
    ZOVERR ReadAhead(CImage &copy);
    void Forget(HIMG copy);

    ENTRY_TABLE(Entries, CORE_ENTRIES);
    Entries entries; // null while it is not loaded

    // The host's settings: given to the engine after each start.
    struct Settings {
        uint32_t faxed = 0, sureText = 0;
        int32_t capitals = 0, small = 0, proportional = -1;
        std::string tree;
    } settings;

private:
    ZOVERR start();
    void push_settings();
    ZOVERR push_languages();
    ZOVERR recognize_pass(CImage &image, bool dot24, STATISTIC *statistics, ENGINE_LETTER_FN collect);

    ENGINE_RESOLVER resolver_ = nullptr;
    uint16_t word_ = 0;
    bool firstUse_ = true;
};
