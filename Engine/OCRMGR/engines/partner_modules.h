// The engines that read machine print beside the omnifont engine: the page engine, the third engine and the engine for
// 9-pin printers; and the engine that finds zones.
//
// Each passes over the zones that it is not meant to read: for a call they are shown to it as zones to be ignored.
#pragma once

#include <atomic>

#include "Ground/entry_table.h"
#include "OCRMGR/engines/module.h"
#include "img.h"

ENTRY_TABLE(TovanEntries, TOVAN_ENTRIES);
ENTRY_TABLE(GlimrokEntries, GLIMROK_ENTRIES);
ENTRY_TABLE(DotEntries, DOT_ENTRIES);
ENTRY_TABLE(PirraEntries, PIRRA_ENTRIES);

// An engine with its entries. Use() loads the library, binds them all and starts it; without one of them the library is
// not used at all.
class PartnerModule : public OModule {
public:
    using OModule::OModule;
    ZOVERR start_up() override;
    ZOVERR shut_down() override;

protected:
    virtual ZOVERR bind() = 0;
    virtual ZOVERR start(int32_t &version) = 0;
    virtual void quit() = 0;
    virtual void forget() = 0; // the entries
};

// Reads zones of the recognition module 1, one filling method and one character filter after the other.
class OTovan : public PartnerModule {
public:
    OTovan();
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override;
    // The same for print that may be a 9-pin printer's.
    ZOVERR recognize(HIMG image, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN collect,
                     bool needles);
    // What the calling thread reads is for a vote only.
    void hurry(bool on) const;

protected:
    ZOVERR bind() override { return entries_.bind(handle_); }
    ZOVERR start(int32_t &version) override;
    void quit() override;
    void forget() override { entries_ = {}; }

    TovanEntries entries_;
};

// Reads the zones of the recognition module 12 in one call.
class OGlimrok : public PartnerModule {
public:
    OGlimrok();
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override;
    ZOVERR recognize(HIMG image, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN collect,
                     bool needles);
    void hurry(bool) const {}

protected:
    ZOVERR bind() override { return entries_.bind(handle_); }
    ZOVERR start(int32_t &version) override;
    void quit() override;
    void forget() override { entries_ = {}; }

    GlimrokEntries entries_;
};

// Print of 9-pin printers. How far the host wants accuracy decides who reads it: this engine, the page engine, or two
// of them with a vote.
class ODot : public PartnerModule {
public:
    ODot();
    ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect) override;
    uint8_t quality() const { return quality_; } // of the last print; 1 good

protected:
    ZOVERR bind() override;
    ZOVERR start(int32_t &version) override;
    void quit() override;
    void forget() override { entries_ = {}; }

    DotEntries entries_;

private:
    using Letters = std::vector<LETTER>;
    ZOVERR read_dots(CImage &image, STATISTIC *statistics, Letters &letters);

    std::atomic<uint8_t> quality_{0};
};

// Finds zones. It has no record of its own: the page engine's says whether the pair is there.
class OPirra : public PartnerModule {
public:
    OPirra();

    PirraEntries entries;

protected:
    ZOVERR bind() override { return entries.bind(handle_); }
    ZOVERR start(int32_t &) override { return ZOV_OK; }
    void quit() override {}
    void forget() override { entries = {}; }
};
