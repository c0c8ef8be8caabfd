// Rotation of grey and colour pages by blending neighbouring pixels.
#pragma once

class CImage;

// 8- and 24-bit images without a palette, unless the thread's settings say otherwise.
bool is_blended(const CImage &image);

// Counterclockwise, by the angle with this tangent.
void rotate_by_tangent(CImage &image, double tangent);

// Up to this tangent two shears do (columns, then lines); beyond, three give an exact rotation.
constexpr double STEEPEST_TWO_SHEARS = 0.18;
