// Zones after recognition, and groups of those that share a sequence number with what was read in them.
#pragma once

#include <vector>

#include "rects.h"

class CImage;
class CZone;

namespace letters {

constexpr uint8_t ZONE_KEPT = 2; // of a zone's flags: it stays what it is, whatever was read in it

// Whether the zone is filled with plain text: omnifont or dot matrix.
bool is_machine_print(const CZone &);
// Sequence numbers without gaps, 0 first. Neighbours that shared a number go on sharing one.
void number_zones(CImage &);

enum class GroupKind { TEXT = 1, TABLE = 2, PICTURE = 3, DELETED = 6, OTHER = 7 };
enum class Verdict { NONE, DELETE, PICTURE };

struct ZoneGroup {
    int key;            // the sequence number
    bool protectedText; // by its first zone
    GroupKind kind;
    Verdict verdict;
    RECT rect;
    int64_t area = 0; // of all zones
    std::vector<int> zones;
    int letterCount = 0;
    int firstLetter = -1, lastLetter = -1;
};

std::vector<ZoneGroup> build_groups(const CImage &);
// Finds the groups whose letters are no text.
void rate_groups(const CImage &, std::vector<ZoneGroup> &);

} // namespace letters
