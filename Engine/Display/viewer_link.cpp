/*
 * Gathers records in a block of memory shared with the viewer process and hands them over in
 * batches. The field used tells whose turn it is: from 0 up this side may write, while -1 means
 * that the batch is posted and must be taken before more is written. The viewer is started once,
 * by the first record; a failed start, a failed post or a wait that runs out ends it for good. The
 * calls add, send and create take the mutex, and the private ones they use rely on it. A detached
 * thread passes the viewer's events on to the windows.
 */
#include "Display/viewer_link.h"

#include <string>
#include <system_error>
#include <thread>
#include <utility>

#include "Display/windows.h"
#include "qvkit/baselib.h"

namespace {

constexpr int LONGEST_WAIT = 20000; // milliseconds, for a viewer that runs but does not answer

} // namespace

ViewerLink &ViewerLink::instance()
{
    static ViewerLink &link = *new ViewerLink; // its thread runs until the end of the process
    return link;
}

bool ViewerLink::is_on()
{
    if (!isTried_) {
        isTried_ = true;
        if (!start())
            give_up();
    }
    return viewer_ != nullptr;
}

bool ViewerLink::start()
{
    viewer_ = Companion::start(VIEWER_PROGRAM, sizeof(VIEWER_BLOCK));
    if (!viewer_)
        return false;
    block().capacity = VIEWER_AREA;
    if (viewer_->wait(Companion::COMMANDS, LONGEST_WAIT) != Companion::CAME || !block().viewer)
        return false;
    try {
        std::thread(receive, viewer_).detach();
    } catch (const std::system_error &) { // no thread is left
        return false;
    }
    return true;
}

void ViewerLink::give_up()
{
    global_log.log_action(1, LOG_NOTE, __FILE__, __LINE__);
    if (viewer_)
        viewer_->end();
    viewer_ = nullptr;
}

bool ViewerLink::put(Record &record)
{
    const std::vector<uint8_t> &bytes = record.complete();
    // is_on() has to come before finish_batch(), which reaches through viewer_ into the block.
    if (bytes.size() > VIEWER_AREA || !is_on() || !finish_batch())
        return false;
    // With 100 bytes left, a record of 120 posts the batch and waits until the block is empty.
    if (VIEWER_AREA - size_t(block().used) < bytes.size() && !(post() && finish_batch()))
        return false;
    std::memcpy(block().area + block().used, bytes.data(), bytes.size());
    block().used += int32_t(bytes.size());
    ++block().count;
    return true;
}

bool ViewerLink::post()
{
    block().acknowledged = 0;
    block().used = -1; // the number of records tells the viewer where they end
    if (viewer_->tell(Companion::COMMANDS))
        return true;
    give_up();
    return false;
}

bool ViewerLink::finish_batch()
{
    if (block().used >= 0)
        return true;
    if (viewer_->wait(Companion::COMMANDS, LONGEST_WAIT) != Companion::CAME) {
        give_up();
        return false;
    }
    block().used = block().count = 0;
    return true;
}

bool ViewerLink::add(Record &record)
{
    const std::lock_guard guard(mutex_);
    return put(record);
}

bool ViewerLink::send(Wait wait)
{
    const std::lock_guard guard(mutex_);
    return viewer_ && finish_batch() && post() && (wait == AT_ONCE || finish_batch());
}

uint32_t ViewerLink::create(Record &record)
{
    const std::lock_guard guard(mutex_);
    if (!put(record))
        return 0;
    // Cleared before the post, so that a viewer that gives no number yields 0.
    block().created = 0;
    return post() && finish_batch() ? std::exchange(block().created, 0) : 0;
}

// The thread for events.
void ViewerLink::receive(std::shared_ptr<Companion> viewer)
{
    VIEWER_BLOCK &block = *static_cast<VIEWER_BLOCK *>(viewer->memory());
    while (viewer->wait(Companion::EVENTS, Companion::FOREVER) == Companion::CAME) {
        // Event and text are copied before tell(), after which the viewer may overwrite them.
        const VIEWER_EVENT event = block.event;
        std::string text(block.text, strnlen(block.text, VIEWER_TEXT));
        block.event.type = 0;
        viewer->tell(Companion::EVENTS);
        if (event.type == MW_VIEWER_END)
            break;
        Windows::instance().receive(event, text);
    }
    Windows::instance().close_all();
}
