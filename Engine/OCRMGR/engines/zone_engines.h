// The engines that read single zones: bar codes, marks, hand print (two engines), Braille, and fonts that were made for
// machines. Each is given the host's settings (engine_settings.h) before a page, and picks the zones that are its own.
#pragma once

#include "Ground/entry_table.h"
#include "OCRMGR/engines/partner_modules.h"

// In each of these tables a pointer is null until bind() finds its entry. bind() stops at the
// first name that is missing and returns that code, so the pointers after it stay null.
ENTRY_TABLE(BarEntries, BAR_ENTRIES);
ENTRY_TABLE(OmrEntries, OMR_ENTRIES);
ENTRY_TABLE(IcrEntries, ICR_ENTRIES);
ENTRY_TABLE(Icr2Entries, ICR2_ENTRIES);
ENTRY_TABLE(BrailleEntries, BRAILLE_ENTRIES);
ENTRY_TABLE(MatrixEntries, MATRIX_ENTRIES);

// What the engines for single zones share: a table of entries, bound and cleared with the library,
// and settings pushed before each reading. A derived class calls share() in its start(), so that
// the common code knows which entries to use.
template <class Entries>
class ZoneEngine : public PartnerModule {
public:
    using PartnerModule::PartnerModule;
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override
    {
        // Must come before push_settings(), which calls through `entries_`; with no library bound
        // those pointers are null.
        if (!loaded_)
            return last_error();
        // Done at every call, so a setting changed between two pages holds from the next one on.
        push_settings();
        return OModule::Recognize(image, statistics, collect);
    }

protected:
    // Stays empty for an engine without settings, such as OBraille.
    virtual void push_settings() {}
    ZOVERR bind() override { return entries_.bind(handle_); }
    // A fresh table has only null pointers, so none is left that points into a library that is
    // gone.
    void forget() override { entries_ = {}; }
    void share(ENGINE_SET_CALLBACK setCallback, ENGINE_RECOGNIZE recognize)
    {
        setCallback_ = setCallback;
        recognize_ = recognize;
    }

    Entries entries_;
};

class OBar : public ZoneEngine<BarEntries> {
public:
    OBar();
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override;

protected:
    ZOVERR start(int32_t &version) override;
    void quit() override { entries_.BarQuit(); }
    void push_settings() override;
};

class OOmr : public ZoneEngine<OmrEntries> {
public:
    OOmr();

protected:
    ZOVERR start(int32_t &version) override;
    void quit() override { entries_.OmrQuit(); }
    void push_settings() override;
};

class OIcr : public ZoneEngine<IcrEntries> {
public:
    OIcr();

protected:
    ZOVERR start(int32_t &version) override;
    void quit() override { entries_.ICRQuit(); }
    void push_settings() override;

private:
    // Belongs to the object and not to the loaded library, so it outlasts unloading and loading
    // again.
    bool firstUse_ = true;
};

class OIcr2 : public ZoneEngine<Icr2Entries> {
public:
    OIcr2();

protected:
    ZOVERR start(int32_t &version) override;
    void quit() override { entries_.ICRQuit2(); }
    void push_settings() override;
};

class OBraille : public ZoneEngine<BrailleEntries> {
public:
    OBraille();

protected:
    ZOVERR start(int32_t &version) override;
    void quit() override { entries_.BrailQuit(); }
};

class OMatrix : public ZoneEngine<MatrixEntries> {
public:
    OMatrix();
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override;

protected:
    ZOVERR start(int32_t &version) override;
    void quit() override { entries_.MatrQuit(); }
    void push_settings() override { entries_.MatrSetHCHK(manager().check); }
};
