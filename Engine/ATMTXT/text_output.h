// What the output module remembers between calls: formats, the chosen one, and the host's output parameters.
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "ATMTXT/format_table.h"
#include "Platform/locks.h"
#include "output.h"

struct TextOutput {
    TextOutput() = default;
    TextOutput(const TextOutput &from); // with texts of its own
    TextOutput &operator=(const TextOutput &) = delete;

    // The record with its own copies of the texts that it points to.
    struct Character : OUTCHARACTER {
        std::string names[5];
        void take(const OUTCHARACTER &from);
    };
    struct Mark : OUTMARK {
        std::u16string marks[15];
        void take(const OUTMARK &from, bool withTexts);
    };

    // Fills the parameters as the level says, but for the marks.
    void set_level(int newLevel);

    bool started = false;
    LPCALLBACKFN callback = nullptr;
    std::string home; // ends in "/"
    std::vector<Format> formats;
    int selected = -1;
    int level = 0;
    OUTDOCUMENT document{};
    OUTPARAGRAPH paragraph{};
    Character character{};
    Mark mark{};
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
