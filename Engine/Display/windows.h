// All windows of the process, and the events that come for them.
//
// Windows are shared with whoever waits for one or calls its handler, so that nobody deletes a window under their hands.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Platform/locks.h"
#include "qvkit/manwin.h"
#include "viewer_abi.h"

struct Windows {
    using Window = std::shared_ptr<MANWIN>;

    static Windows &instance();

    Window make();
    void remove(const MANWIN *window);
    Window find(const MANWIN *window);
    std::vector<Window> all();

    void receive(const VIEWER_EVENT &event, std::string &text);
    void close_all(); // the viewer is gone
    // For everybody who waits.
    void note(MANWIN &window, const MW_EVENT &event);

    platform::Mutex mutex; // guards what follows, and the windows' own fields for events
    platform::Condition changed;
    std::vector<Window> windows;
    MW_EVENT last = {};
    uint32_t made = 0;
};
