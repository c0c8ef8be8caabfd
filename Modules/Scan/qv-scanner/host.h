// The host, at the other end of the standard input.
#pragma once

#include <string>

#include "failure.h"
#include "messages.h"

namespace host {

// The next question and its text. False when there is no host any more.
bool ask(Question &question, std::string &text);

void answer(uint32_t value, const std::string &text = "");
void answer(const Failure &failure);

// A page: its shape, then its lines, slot by slot. All but the first throw VSC_STOPPED when the host wants to stop.
void begin_page(const Shape &shape);
uint8_t *free_slot(); // waits for one
void send_slot(size_t size);
void check_stop();

// Ends this process soon after the host's, also when a driver hangs or a child of the host keeps the socket open.
void end_with_it(int process);

} // namespace host
