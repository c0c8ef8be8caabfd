/*
 * Keeps the list of windows and carries the viewer's events to them. An event finds its window by
 * number, runs the handlers without the lock, is then noted as the latest and wakes those who
 * wait. One mutex guards the list and the event fields, so note() must be called with it held.
 */
#include "Display/windows.h"

#include <algorithm>

struct WindowDeleter {
    void operator()(MANWIN *window) const { delete window; }
    static MANWIN *make() { return new MANWIN; }
};

Windows &Windows::instance()
{
    static Windows &windows = *new Windows; // the thread for events runs until the end of the process
    return windows;
}

Windows::Window Windows::make()
{
    const Window window(WindowDeleter::make(), WindowDeleter());
    const std::lock_guard guard(mutex);
    // The first number is 1; events name their window by it.
    window->number_ = ++made;
    windows.push_back(window);
    return window;
}

// Gives up the list's share alone; the window lives on while somebody else holds one.
void Windows::remove(const MANWIN *window)
{
    const std::lock_guard guard(mutex);
    std::erase_if(windows, [&](const Window &own) { return own.get() == window; });
}

Windows::Window Windows::find(const MANWIN *window)
{
    const std::lock_guard guard(mutex);
    const auto found =
        std::find_if(windows.begin(), windows.end(), [&](const Window &own) { return own.get() == window; });
    return found == windows.end() ? nullptr : *found;
}

std::vector<Windows::Window> Windows::all()
{
    const std::lock_guard guard(mutex);
    return windows;
}

void Windows::note(MANWIN &window, const MW_EVENT &event)
{
    window.last_ = last = event;
    changed.notify_all();
}

void Windows::receive(const VIEWER_EVENT &record, std::string &text)
{
    std::unique_lock lock(mutex);
    const auto found = std::find_if(windows.begin(), windows.end(),
                                    [&](const Window &window) { return window->number_ == record.window; });
    if (found == windows.end()) // destroyed meanwhile
        return;
    // This share keeps the window alive while the lock is released, even when a handler removes it
    // from the list.
    const Window window = *found;
    MW_EVENT event{window.get(), MW_EVENT_TYPE(record.type), record.x, record.y, record.x2, record.y2, record.code};
    if (event.type == MW_DESTROYED)
        window->id_ = 0;
    const MW_TEXT_HANDLER textHandler = event.type == MW_DOUBLE_CLICK ? window->textHandler_ : nullptr;
    MW_HANDLER handler = nullptr;
    // A type of 4 is 1 << 2 and takes handlers_[2]; a type outside these five bits finds no
    // handler.
    for (int i = 0; i < 5; ++i)
        if (event.type == 1 << i)
            handler = window->handlers_[i];
    lock.unlock();
    if (handler)
        handler(&event);
    if (textHandler)
        textHandler(&event, text.data(), uint32_t(text.size()));
    lock.lock();
    note(*window, event);
    // A window that the user closed is still in the hands of whoever made it.
    if (event.type == MW_DESTROYED && window->isGivenUp_ && !window->isAwaited_)
        std::erase(windows, window);
}

void Windows::close_all()
{
    const std::lock_guard guard(mutex);
    // No handlers run here; waiting threads learn of the end through the noted event.
    for (const Window &window : windows) {
        window->id_ = 0;
        note(*window, {window.get(), MW_DESTROYED, 0, 0, 0, 0, 0});
    }
    std::erase_if(windows, [](const Window &window) { return window->isGivenUp_ && !window->isAwaited_; });
}
