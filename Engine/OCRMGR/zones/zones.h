// Zones that lie on a page.
#pragma once

#include "img.h"

// The rectangle is none turned inside out, and no edge lies outside the page.
bool lies_on(const RECT &rect, const CImage &page);

// What engines and word checks find out about a zone and leave in it.
inline void copy_findings(const CZone &from, CZone &to)
{
    to.reserved = from.reserved;
    to.chk_control = from.chk_control;
    to.userdata = from.userdata;
    to.charsetMask = from.charsetMask;
    to.language1 = from.language1;
    to.language2 = from.language2;
}
