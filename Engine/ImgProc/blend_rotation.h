#pragma once

class CImage;

// Rotates an 8- or 24-bit image by the angle with this tangent, counterclockwise, blending neighbouring pixels.
void rotate_by_tangent(CImage &image, double tangent);
