// Characters for one piece of work, such as a document that needs another code set than the host has chosen.
#pragma once

#include "chr.h"

// While one lives, all calls of this thread that name no context mean a copy of the process's: what it changes there
// disturbs nobody, and nobody disturbs it.
class OwnCharacters {
public:
    OwnCharacters();
    ~OwnCharacters();
    OwnCharacters(const OwnCharacters &) = delete;
    OwnCharacters &operator=(const OwnCharacters &) = delete;

private:
    const HCHR before_, own_;
};

// Within that work, around a call of the host: it means the process's again.
class ProcessCharacters {
public:
    ProcessCharacters();
    ~ProcessCharacters();
    ProcessCharacters(const ProcessCharacters &) = delete;
    ProcessCharacters &operator=(const ProcessCharacters &) = delete;

private:
    const HCHR own_;
};
