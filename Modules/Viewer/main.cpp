// Shows the windows that a program draws through manwin.h, and tells it what the user does in them.
//
// The library starts this program and talks with it as viewer_abi.h says. When the program ends, its windows stay until
// the user has closed them.
#include <X11/Xutil.h>
#include <algorithm>
#include <cstdlib>
#include <deque>
#include <map>
#include <poll.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

#include "window.h"

namespace {

// Types of events, as in manwin.h.
enum { CLICK = 1, SELECTION = 2, KEY = 4, MOTION = 8, DESTROYED = 16, DOUBLE_CLICK = 64 };

struct Event {
    VIEWER_EVENT record;
    std::string text;
};

// Runs everything in one thread: a loop waits for the X connection and two sockets, applies what
// came, then draws what changed. The block is shared memory with room for one batch and one event.
// One byte on a socket hands it over, so it has to be filled before tell and read only after hear.
class Viewer {
public:
    Viewer(Display *display, VIEWER_BLOCK &block) : display_(display), block_(block) {}

    void run()
    {
        block_.viewer = 1;
        tell(VIEWER_COMMANDS);
        while (isHosted_ || !windows_.empty()) {
            // poll passes over a negative descriptor and leaves its revents 0, so once the program
            // has ended only the X connection wakes the loop.
            pollfd files[] = {{ConnectionNumber(display_), POLLIN, 0},
                              {isHosted_ ? VIEWER_COMMANDS : -1, POLLIN, 0},
                              {isHosted_ ? VIEWER_EVENTS : -1, POLLIN, 0}};
            // Events that Xlib has already read are in its own queue, where poll does not see
            // them. When poll is skipped, revents stay 0 and the sockets get their turn in a later
            // round.
            if (!XPending(display_))
                poll(files, 3, -1);
            if (files[2].revents)
                event_was_taken();
            if (files[1].revents)
                take_batch();
            while (XPending(display_))
                handle_input();
            // Drawing comes last, so that a batch and the input of a round cost one drawing per
            // window here. A disabled window keeps its mark until it is enabled.
            for (auto &[id, window] : windows_)
                if (window->isChanged && window->isEnabled)
                    window->draw(view_of(*window));
        }
    }

private:
    static bool tell(int line)
    {
        const char byte = 1;
        // Without MSG_NOSIGNAL a write to a closed socket would raise SIGPIPE and end the viewer
        // with its windows still open.
        return send(line, &byte, 1, MSG_NOSIGNAL) == 1;
    }
    bool hear(int line)
    {
        char byte;
        isHosted_ = isHosted_ && recv(line, &byte, 1, 0) == 1;
        return isHosted_;
    }

    ScreenWindow *find(uint32_t id) const
    {
        const auto found = windows_.find(id);
        return found == windows_.end() ? nullptr : found->second.get();
    }

    // Goes one step only: a leader's own view counts even if it follows another window itself.
    // When the leader is closed, the window falls back on its own view.
    const View &view_of(const ScreenWindow &window) const
    {
        const ScreenWindow *const leader = find(window.follows);
        return leader ? leader->view : window.view;
    }

    // ---- what the program draws ----

    void take_batch()
    {
        if (!hear(VIEWER_COMMANDS)) {
            for (auto &[id, window] : windows_) // the last that it drew
                window->isChanged = window->isEnabled = true;
            return;
        }
        std::span<const uint8_t> batch(block_.area);
        for (int i = 0; i < block_.count && batch.size() >= 8; ++i) {
            Record record(batch);
            apply(record);
        }
        // Set before the byte goes out, so that whoever waits for it finds this and the id in
        // created.
        block_.acknowledged = 1;
        tell(VIEWER_COMMANDS);
    }

    void add_window(std::unique_ptr<ScreenWindow> window)
    {
        windows_[++lastId_] = std::move(window);
        block_.created = lastId_;
    }

    void create(Record &record)
    {
        const auto client = record.take<uint32_t>();
        const auto place = record.take<ScreenWindow::Place>();
        View view;
        if (record.operation == VIEW_CREATE) {
            // A braced list is evaluated from left to right, which keeps the takes in the order of
            // the record; the title is what remains after them.
            view = {record.take<float>(), record.take<float>(), record.take<float>(), record.take<float>()};
            view.isYUp = record.take<uint32_t>() & VIEW_Y_UP;
        }
        auto window = std::make_unique<ScreenWindow>(display_, client, record.text(), place);
        window->view = view;
        window->isText = record.operation == VIEW_CREATE_TEXT;
        add_window(std::move(window));
    }

    void clone(Record &record, const ScreenWindow &from)
    {
        const auto client = record.take<uint32_t>();
        // The title stands behind these nine words, and text reads from where take has stopped.
        for (int i = 0; i < 9; ++i)
            record.take<uint32_t>();
        constexpr int ASIDE = 30;
        const ScreenWindow::Place place{from.place.x + ASIDE, from.place.y + ASIDE, from.place.width,
                                        from.place.height};
        auto window = std::make_unique<ScreenWindow>(display_, client, record.text(), place);
        // The view in effect is copied, because follows is not: the copy starts with the same part
        // and then goes its own way.
        window->view = view_of(from);
        window->isText = from.isText;
        window->drawing = from.drawing;
        add_window(std::move(window));
    }

    void apply(Record &record)
    {
        if (record.operation == VIEW_CREATE || record.operation == VIEW_CREATE_TEXT)
            return create(record);
        ScreenWindow *const window = find(record.window);
        if (!window)
            return;
        // Cases that return leave the screen as it is: cleared or added items show only when
        // something else marks the window, such as VIEW_UPDATE. VIEW_DESTROY must return, as
        // window points to freed memory after close.
        switch (record.operation) {
        case VIEW_CLONE: return clone(record, *window);
        case VIEW_DESTROY: return close(record.window);
        case VIEW_ENABLE: window->isEnabled = record.take<uint32_t>() != 0; break;
        case VIEW_CLEAR: return window->drawing.clear_from(0);
        case VIEW_CLEAR_FROM: return window->drawing.clear_from(record.take<uint32_t>());
        case VIEW_UPDATE: break;
        case VIEW_FLASH: return window->ask_for_attention(record.take<uint32_t>() != 0);
        case VIEW_ZOOM: zoom(*window, record); break;
        case VIEW_SCROLL: scroll(*window, record); break;
        case VIEW_ANIMATE: animate(*window, record.take<int32_t>()); break;
        case VIEW_SYNCHRONIZE: window->follows = record.take<uint32_t>(); break;
        default: return window->drawing.add(record);
        }
        window->isChanged = true;
    }

    void zoom(ScreenWindow &window, Record &record)
    {
        const auto [x0, y0, x1, y1] = record.take<std::array<float, 4>>();
        if (x1 > x0 && y1 > y0)
            window.view = {x0, y0, x1, y1, window.view.isYUp};
        show_followers(window);
    }

    void scroll(ScreenWindow &window, Record &record)
    {
        const auto x = record.take<float>(), y = record.take<float>();
        // With 1 the point becomes the middle, else the corner with the lowest coordinates; the
        // size stays. For a view of 10 by 4 scrolled to (20, 6), 1 gives x 15 to 25 and y 4 to 8,
        // other values 20 to 30 and 6 to 10.
        const float part = record.take<int32_t>() == 1 ? 0.5f : 0;
        View &view = window.view;
        const float width = view.x1 - view.x0, height = view.y1 - view.y0;
        view = {x - part * width, y - part * height, x + (1 - part) * width, y + (1 - part) * height, view.isYUp};
        show_followers(window);
    }

    void show_followers(const ScreenWindow &leader)
    {
        for (auto &[id, window] : windows_)
            window->isChanged |= find(window->follows) == &leader;
    }

    // Draws at once, so that the last item is seen before it is taken away. The loop stands still
    // during the pause; 60000 is cut to 10000 and a negative time to 0.
    void animate(ScreenWindow &window, int milliseconds)
    {
        constexpr int LONGEST = 10000;
        window.draw(view_of(window));
        std::this_thread::sleep_for(std::chrono::milliseconds(std::clamp(milliseconds, 0, LONGEST)));
        window.drawing.remove_last();
    }

    // ---- what the user does ----

    void report(const ScreenWindow &window, uint32_t type, VIEWER_EVENT event, const std::string &text = "")
    {
        event.window = window.client;
        event.type = type;
        // Only neighbours in the queue merge: motion, click, motion remain three events. One that
        // is already in the block is no longer in the queue and stays untouched.
        if (type == MOTION && !events_.empty() && events_.back().record.type == MOTION)
            events_.pop_back(); // only the latest place counts
        events_.push_back({event, text});
        offer_event();
    }

    // The block has room for one event, so the next one waits here until the last is answered; it
    // would overwrite that one otherwise.
    void offer_event()
    {
        if (isOffered_ || events_.empty() || !isHosted_)
            return;
        block_.event = events_.front().record;
        const std::string &text = events_.front().text;
        block_.text[text.copy(block_.text, VIEWER_TEXT - 1)] = 0;
        events_.pop_front();
        isOffered_ = tell(VIEWER_EVENTS);
    }

    void event_was_taken()
    {
        isOffered_ = false;
        if (hear(VIEWER_EVENTS))
            offer_event();
    }

    // Both callers have just found the id; operator[] would otherwise add an empty entry. The
    // report has to come first because it reads client from the window that erase destroys.
    void close(uint32_t id)
    {
        report(*windows_[id], DESTROYED, {});
        windows_.erase(id);
    }

    void handle_input()
    {
        XEvent input;
        XNextEvent(display_, &input);
        const auto found = std::find_if(windows_.begin(), windows_.end(),
                                        [&](const auto &entry) { return entry.second->handle == input.xany.window; });
        if (found == windows_.end())
            return;
        ScreenWindow &window = *found->second;
        const View &view = view_of(window);
        VIEWER_EVENT event{};
        switch (input.type) {
        case Expose: window.isChanged = true; break;
        case ConfigureNotify: resize(window, input.xconfigure); break;
        case ClientMessage: close(found->first); break; // the only one that windows ask for
        case ButtonPress: pressed_ = input.xbutton; break;
        case ButtonRelease: release(window, view, input.xbutton); break;
        case MotionNotify:
            window.locate(view, input.xmotion.x, input.xmotion.y, event.x, event.y);
            report(window, MOTION, event);
            break;
        case KeyPress: {
            char letter = 0;
            KeySym key = 0;
            // A key that yields one character is told as that, a as 97; others as their key
            // symbol, the left arrow as 65361.
            event.code = XLookupString(&input.xkey, &letter, 1, &key, nullptr) == 1 ? letter : int32_t(key);
            window.locate(view, input.xkey.x, input.xkey.y, event.x, event.y);
            report(window, KEY, event);
            break;
        }
        default: break;
        }
    }

    static void resize(ScreenWindow &window, const XConfigureEvent &place)
    {
        window.isChanged |= place.width != window.place.width || place.height != window.place.height;
        window.place = {place.x, place.y, place.width, place.height};
    }

    void release(const ScreenWindow &window, const View &view, const XButtonEvent &button)
    {
        constexpr int STEADY = 4;   // pixels
        constexpr Time TWICE = 400; // milliseconds
        // A press at x 10 released at 14 is still a click, at 15 a selection.
        const bool isDragged = std::abs(button.x - pressed_.x) > STEADY || std::abs(button.y - pressed_.y) > STEADY;
        const bool isSecond = !isDragged && button.window == clicked_.window && button.time - clicked_.time < TWICE;
        VIEWER_EVENT event{};
        event.code = int32_t(button.button);
        // A selection is told by its corners whichever way the mouse went: dragged from (50, 40)
        // to (20, 60) it gives the points at (20, 40) and (50, 60).
        window.locate(view, isDragged ? std::min(pressed_.x, button.x) : button.x,
                      isDragged ? std::min(pressed_.y, button.y) : button.y, event.x, event.y);
        if (isDragged)
            window.locate(view, std::max(pressed_.x, button.x), std::max(pressed_.y, button.y), event.x2, event.y2);
        report(window,
               isDragged  ? SELECTION
               : isSecond ? DOUBLE_CLICK
                          : CLICK,
               event, isSecond && window.isText ? window.drawing.word_at(button.x, button.y, window.place.height) : "");
        // Forgotten after a double click, so that three quick clicks give CLICK, DOUBLE_CLICK,
        // CLICK.
        clicked_ = isDragged || isSecond ? XButtonEvent{} : button;
    }

    Display *const display_;
    VIEWER_BLOCK &block_;
    bool isHosted_ = true;
    std::map<uint32_t, std::unique_ptr<ScreenWindow>> windows_;
    uint32_t lastId_ = 0;
    std::deque<Event> events_;
    bool isOffered_ = false; // an event stands in the block
    XButtonEvent pressed_{}, clicked_{};
};

} // namespace

int main(int count, char **arguments)
{
    Display *const display = XOpenDisplay(nullptr);
    void *const memory =
        count == 2 ? mmap(nullptr, sizeof(VIEWER_BLOCK), PROT_READ | PROT_WRITE, MAP_SHARED, std::atoi(arguments[1]), 0)
                   : MAP_FAILED;
    if (!display || memory == MAP_FAILED)
        return 1;
    // The viewer is a temporary and is destroyed at the end of this statement, together with its
    // windows, which need the display open.
    Viewer(display, *static_cast<VIEWER_BLOCK *>(memory)).run();
    XCloseDisplay(display);
    return 0;
}
