// Module objects for the rooms of this library that the manager drives: page decomposition, spelling, output, voting.
#pragma once

#include <mutex>

#include "Ground/run_beside.h"
#include "OCRMGR/engines/module.h"
#include "Platform/locks.h"
#include "chk.h"
#include "img.h"

class ODecomp : public OModule {
public:
    ODecomp();
    ZOVERR start_up() override;
    ZOVERR shut_down() override;
    ZOVERR DefaultSettings() override;

    std::atomic<uint32_t> singleColumn{0};
};

class OSpell : public OModule {
public:
    OSpell();
    ZOVERR start_up() override;
    ZOVERR shut_down() override;

    // Both of the next two. The image may be null.
    ZOVERR SetupCheckHandle(CImage *image, HCHK given);
    // Gives every zone its spelling switches and character set.
    ZOVERR PrepareZones(CImage *image);
    static void assign_character_sets(CImage &image);
    // Brings the manager's check handle up to date: a given one becomes the manager's, otherwise it is built when
    // settings have changed.
    ZOVERR UpdateCheckHandle(HCHK given);
    // The same beside a page's other work, which needs its dictionaries last. To load them takes as long as to find its zones.
    WorkBeside update_beside();
    // And already while the zones of a first page are found.
    WorkBeside load_ahead(const CImage &page);
    ZOVERR FreeCheckHandle();

    void SetLanguage(int32_t language);
    void languages_changed() { attachLanguages_ = true; }
    ZOVERR SetUserDictionary(const char *file, const char *section);
    ZOVERR GetUserDictionary(char *file, uint32_t fileSize, char *section, uint32_t sectionSize) const;
    ZOVERR SetVerticalDictionary(const char *file);
    ZOVERR GetVerticalDictionary(char *file, uint32_t size) const;

private:
    void forget_parents_thread();
    ZOVERR attach_languages(HCHK *check);
    void exchange(HDICT &dictionary, const std::string &file, bool user, HCHK check);
    void drop_dictionaries(HCHK check);

    std::atomic<bool> attachLanguages_{true};
    // Of all that follows: the dictionaries of a first page load beside its recognition.
    mutable platform::Mutex dictionaryMutex_;
    bool userChanged_ = true, extensionChanged_ = true;
    std::string userFile_, userSection_, extensionFile_;
    HDICT user_ = nullptr, extension_ = nullptr;
};

class OAtmTxt : public OModule {
public:
    OAtmTxt();
    ZOVERR start_up() override;
    ZOVERR shut_down() override;
};

// The vote. With a single engine there is nothing to vote on, and only text layers are joined with what was read.
class OVoter : public OModule {
public:
    OVoter();
    ZOVERR start_up() override;
    ZOVERR shut_down() override;
};
