// Threads that the host cancels (pthread_cancel) while they are in the library.
#pragma once

#include <pthread.h>

namespace platform {

// While one lives, the calling thread is not cancelled: it would unwind through functions that let nothing out, and the system
// would abort the program. The wish stays, and is met when the thread is back in the host.
class NotCancelled {
public:
    NotCancelled() { pthread_setcancelstate(PTHREAD_CANCEL_DISABLE, &before_); }
    ~NotCancelled() { pthread_setcancelstate(before_, nullptr); }
    NotCancelled(const NotCancelled &) = delete;
    NotCancelled &operator=(const NotCancelled &) = delete;

private:
    int before_;
};

} // namespace platform
