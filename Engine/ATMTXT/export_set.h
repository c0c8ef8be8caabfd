// The code set that a document's text is written in.
#pragma once

#include <string>

#include "ATMTXT/format_table.h"

// Selects what a format needs, and puts the host's choice back at its end. Between the records of an intermediate file
// only 8-bit text can stand, so there the 8-bit set that suits the languages best takes the place of a wider one, and of
// the default where that lacks some of their letters.
class ExportSet {
public:
    explicit ExportSet(const Format &format);
    ~ExportSet();
    ExportSet(const ExportSet &) = delete;
    ExportSet &operator=(const ExportSet &) = delete;

    // A set that is missing would give a document that nobody can read.
    ZOVERR status() const { return status_; }

private:
    void select(const std::string &name);

    std::string before_;
    ZOVERR status_ = ZOV_OK;
};
