// What the output module remembers between calls: formats, the chosen one, and the host's output parameters.
#pragma once

#include <array>
#include <iterator>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "ATMTXT/format_table.h"
#include "Platform/locks.h"
#include "output.h"

struct TextOutput {
    // Fills the parameters as the level says, but for the marks.
    void set_level(int newLevel);
    // The texts are copied.
    void take(const OUTCHARACTER &from);
    void take(const OUTMARK &from, bool withTexts);

    bool started = false;
    LPCALLBACKFN callback = nullptr;
    std::string home; // ends in "/"
    std::vector<Format> formats;
    int selected = -1;
    int level = 0;
    OUTDOCUMENT document{};
    OUTPARAGRAPH paragraph{};
    OUTCHARACTER character{};
    OUTMARK mark{};

private:
    // What the records point to. Copies of this object share it.
    std::array<std::shared_ptr<const std::string>, std::size(OUTCHARACTER{}.FontNames)> fontNames_;
    std::array<std::shared_ptr<const std::u16string>, std::size(OUTMARK{}.texts)> markTexts_;
};

// The module's one state, locked as long as the object lives; a host callback may call back in.
class TextOutputLock {
public:
    TextOutputLock();
    TextOutput &operator*() const;
    TextOutput *operator->() const { return &**this; }

private:
    std::unique_lock<platform::RecursiveMutex> lock_;
};

bool text_output_started();

// Writes every field of the records that are given into the trace.
void trace_parameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph, const OUTCHARACTER *character,
                      const OUTMARK *mark);
