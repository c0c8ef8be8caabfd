/* Plane geometry, coordinate transforms, and the straightening of photographed pages.
 *
 * Img3DDeskew is what a host needs: it finds the text lines and the column edges of a page that a camera saw at an
 * angle, and answers the page as if seen from straight above. Everything else serves those who measure or map by
 * themselves.
 *
 * CTPoint, CTVector, CTLine, CTSection   plain values in double precision
 * CLMSX                                  a straight line through weighted points
 * CTransform                             maps the flat page (XY) to the image (UV) and back
 * IMG3D                                  all that was measured on a page
 *
 * Functions answer 1 for success and 0 for failure, or a status, unless they say otherwise. The names are short and
 * common words: include this header where you need it, not in other headers.
 */
#ifndef GEOMETRY_H
#define GEOMETRY_H

#include "zovtypes.h"

/* A new image with the page seen from above, which the caller frees with ImgFree; null with status 0 when the page
 * needs no correction or shows too little text to measure one. Takes 1 bit, 8 bits grey and 24 bits. */
ZOVAPI ZOVERR Img3DDeskew(HIMG image, HIMG *out);

#ifdef __cplusplus

class CImage;
struct CTPoint;

/* ---- values ---- */

struct QV_EXPORT CTVector {
    double x = 0, y = 1;

    void Init(double newX, double newY) { x = newX, y = newY; }
    CTVector &operator=(const CTPoint &point);
    double GetSkewTan() const; /* x / y, 0 for a level vector */
    double Normalize();        /* answers the length that it had */
};

/* A point, or the direction of a point at infinity. */
struct QV_EXPORT CTPoint {
    int32_t infinite = 0;
    double x = 0, y = 0;

    void Init(double newX, double newY) { infinite = 0, x = newX, y = newY; }
    void Infinite(double directionX, double directionY) { infinite = 1, x = directionX, y = directionY; }
    CTPoint &operator=(const tagPOINT &point);
    CTPoint &operator=(const CTVector &vector);
};

/* All points with a * x + b * y = c. */
struct QV_EXPORT CTLine {
    double a = 1, b = 0, c = 0;

    void Init(double newA, double newB, double newC) { a = newA, b = newB, c = newC; }
    void Init(double slope, double intercept) { a = -slope, b = 1, c = intercept; }
    double Normalize(); /* makes (a, b) a unit vector; answers the length that it had */
};

struct QV_EXPORT CTSection {
    CTPoint start, end;

    void Init(CTPoint newStart, CTPoint newEnd) { start = newStart, end = newEnd; }
};

QV_EXPORT CTPoint Intersection(const CTLine &l1, const CTLine &l2); /* infinite for parallel lines */
QV_EXPORT CTLine Line(const CTPoint &p, const CTPoint &q);
QV_EXPORT CTLine Line(const CTSection &s);
QV_EXPORT CTLine Line(const CTVector &direction, const CTPoint &p);
QV_EXPORT CTSection Section(const CTPoint &p, const CTPoint &q);
/* p - q; the direction itself when one of them is infinite. */
QV_EXPORT CTVector Difference(const CTPoint &p, const CTPoint &q);
/* The largest double when one of them is infinite. */
QV_EXPORT double Distance(const CTPoint &p, const CTPoint &q);
QV_EXPORT double Distance(double x1, double y1, double x2, double y2);
/* Positive on the side that (a, b) points to. */
QV_EXPORT double Distance(const CTPoint &p, const CTLine &l);
QV_EXPORT double Det(double a, double b, double c, double d); /* a d - b c */
QV_EXPORT double Cross(const CTVector &u, const CTVector &v);
QV_EXPORT double Length(const CTVector &v);
/* Cosine and sine of the turn from u to v. */
QV_EXPORT void VectorAngle(CTVector u, CTVector v, double *cosine, double *sine);
/* Solves a x = b for an n by n matrix, row by row. 0 when it has no single solution. */
QV_EXPORT int32_t SolveLinear(int32_t n, const double *a, const double *b, double *x);

/* ---- a line through weighted points, by their distance from it ---- */

class QV_EXPORT CLMSX {
public:
    CLMSX() { Init(); }
    CLMSX(const CLMSX &) = default;
    CLMSX &operator=(const CLMSX &) = default;
    virtual ~CLMSX() = default;

    void Init();
    /* Takes only points that lie within halfWidth of the line. */
    void Init(CTLine line, double halfWidth);
    void Init(double slope, double intercept, double halfWidth);

    /* 1 taken, 0 outside the band. */
    int32_t Add(double x, double y, int32_t weight) { return weigh(x, y, weight); }
    int32_t Add(int32_t x, int32_t y, int32_t weight) { return weigh(x, y, weight); }
    int32_t Add(CTPoint p, int32_t weight) { return weigh(p.x, p.y, weight); }
    int32_t Sub(double x, double y, int32_t weight) { return weigh(x, y, -weight); }
    int32_t Sub(int32_t x, int32_t y, int32_t weight) { return weigh(x, y, -weight); }
    int32_t Sub(CTPoint p, int32_t weight) { return weigh(p.x, p.y, -weight); }

    /* The line and its direction in radians; 0 with a level line when the points do not determine one. */
    int32_t Calc(CTLine &line, double &angle) const;
    int32_t Calc(CTLine &line) const;
    int32_t Calc(double &slope, double &intercept) const; /* 0 for an upright line */
    double Dispersion() const; /* mean square of the distances */

    int32_t Weight() const { return weight_; }
    double MeanX() const { return x_ / weight_; }

private:
    int32_t weigh(double x, double y, int32_t weight);

    double xx_ = 0, x_ = 0, xy_ = 0, y_ = 0, yy_ = 0;
    CTLine band_;
    double halfWidth_ = 0;
    int32_t weight_ = 0;
    int32_t banded_ = 0;
};

/* ---- transforms ---- */

/* A map between two planes that keeps straight lines straight:
 *   u = (a0 + a1 x + a2 y) / (1 + c1 x + c2 y),  v = (b0 + b1 x + b2 y) / (1 + c1 x + c2 y) */
struct CTMap {
    double a0 = 0, a1 = 1, a2 = 0, b0 = 0, b1 = 0, b2 = 1, c1 = 0, c2 = 0;
};

/* One way of drawing what a transform does: segments on the page and where they lie in the image. */
struct TRANSFORM_SEGMENT {
    int32_t x1, y1, x2, y2, reserved;
    uint16_t flag; /* 1 draw, 2 the middle one */
};
struct TRANSFORM_PARS {
    double angle, scale; /* as GetAngle */
    int32_t count;
    TRANSFORM_SEGMENT first[9], firstMapped[9], second[9], secondMapped[9];
};

/* Maps object points XY (the flat page) to image points UV (the page as it was seen). It is set directly, or from pairs
 * of anchors: where an object point, or the direction of parallel object lines, lies in the image. Functions answer 0
 * when the transform cannot be determined; do not map with it then. */
class QV_EXPORT CTransform {
public:
    CTransform() { Init(); }
    CTransform(const CTransform &) = default;
    CTransform &operator=(const CTransform &) = default;
    virtual ~CTransform() = default;

    void Init(); /* every point stays where it is */

    int32_t XY2UV(double x, double y, double &u, double &v) const;
    int32_t UV2XY(double u, double v, double &x, double &y) const;
    int32_t XY2UV(const CTPoint *in, CTPoint *out) const;
    int32_t UV2XY(const CTPoint *in, CTPoint *out) const;
    int32_t Object2Image(tagPOINT *p) const;
    int32_t Image2Object(tagPOINT *p) const;
    int32_t Line2UV(const CTLine *xy, CTLine *uv) const;
    int32_t Line2XY(const CTLine *uv, CTLine *xy) const;
    /* 1 when a point lies before the horizon of its plane. */
    int32_t CheckXY(CTPoint p) const;
    int32_t CheckUV(CTPoint q) const;

    /* -- from anchors --
     * Least squares over all pairs where they allow it, otherwise exactly through the best four or fewer. 32 pairs count
     * at most. maxModel: 4 projective, 3 affine, 2 similar. With n = 0 the stored anchors are solved again. */
    int32_t SetAnchorCoords(int32_t n, const tagPOINT *xy, const tagPOINT *uv);
    int32_t SetAnchorCoords(int32_t maxModel, int32_t n, const tagPOINT *xy, const tagPOINT *uv);
    int32_t SetAnchorCoords(int32_t n, const CTPoint *xy, const CTPoint *uv);
    int32_t SetAnchorCoords(int32_t maxModel, int32_t n, const CTPoint *xy, const CTPoint *uv);
    /* A shift and a scale for each axis, from the best two pairs. */
    int32_t SetAnchorCoords2(int32_t n, const tagPOINT *xy, const tagPOINT *uv);

    /* -- directly -- */
    int32_t Shift(double dx, double dy);
    int32_t Rot2D(double cosine, double sine, CTPoint centre);
    int32_t Nyirx(double k, double c); /* u = x + k (y - c) */
    int32_t Stretch(double s, double cx, double cy);
    int32_t Stretch(double sx, double sy, double cx, double cy);
    int32_t Stretch(const RECT *from, const RECT *to);
    /* Lines along q to p meet in p; q stays. */
    int32_t Proj(CTPoint p, CTPoint q);
    /* A page whose level lines meet in p; q stays. */
    int32_t Rot3D(CTPoint p, CTPoint q);
    /* A page whose level lines meet in p1 and whose upright ones in p2; p3 stays. */
    int32_t Rot3D(CTPoint p1, CTPoint p2, CTPoint p3);
    /* The first form, with a shear that gives the image segment p5 to p6 the slant of p3 to p4. */
    int32_t Rot3D(CTPoint p1, CTPoint p2, CTPoint p3, CTPoint p4, CTPoint p5, CTPoint p6);
    /* The second form with the proportions that a camera of usual field sees. */
    int32_t Rot3DStretch(CTPoint p1, CTPoint p2, CTPoint p3);

    /* Tilt in degrees and scale of the map for an image of w by h. */
    void GetAngle(int32_t w, int32_t h, double &angle, double &scale) const;
    /* *out becomes a TRANSFORM_PARS that lasts until the thread's next call. */
    int32_t GetPars(int32_t w, int32_t h, void **out) const;

    /* Object row y for resampling: u = (p0 + p1 x) / (w0 + x) and v likewise, or without the division when not
     * projective, for xmin <= x < xmax. */
    int32_t LineTransform(double y, int32_t &projective, double &p0, double &p1, double &q0, double &q1, double &w0,
                          int32_t &xmin, int32_t &xmax) const;

    /* -- what it consists of -- */
    int32_t anchorCount;
    CTPoint xyAnchors[4], uvAnchors[4];
    int32_t chosen[4]; /* places of the anchors in the caller's arrays */
    CTMap forward, backward;
    int32_t projective;
    CTLine xyHorizon;
    CTVector xyHorizonDirection;
    double xySide;
    CTLine uvHorizon;
    CTVector uvHorizonDirection;
    double uvSide;

protected:
    int32_t SetAnchorCoords();
    int32_t SetAnchorCoords0();
    int32_t SetAnchorCoords1();
    int32_t SetAnchorCoords2();
    int32_t SetAnchorCoords2v();
    int32_t SetAnchorCoords3();
    int32_t SetAnchorCoords3v1();
    int32_t SetAnchorCoords3v2();
    int32_t SetAnchorCoords4();
    int32_t SetAnchorCoords2s(tagPOINT xy0, tagPOINT uv0, tagPOINT xy1, tagPOINT uv1);
    int32_t SetAnchorCoordsM(const CTPoint *xy, const CTPoint *uv, int32_t n, int32_t maxModel);
    int32_t SetAnchorCoordsM4(const CTPoint *xy, const CTPoint *uv, int32_t n);
    int32_t SetAnchorCoordsM3(const CTPoint *xy, const CTPoint *uv, int32_t n);
    int32_t SetAnchorCoordsM2(const CTPoint *xy, const CTPoint *uv, int32_t n);
    int32_t Choose(int32_t n, const CTPoint *xy, const CTPoint *uv);
    int32_t Choose0(int32_t n, const CTPoint *xy, const CTPoint *uv);
    int32_t Choose1(int32_t m, const CTPoint *xy, const CTPoint *uv, int32_t *order) const;

    /* The two linear equations of an anchor pair in a0, a1, a2, b0, b1, b2, c1, c2, and those of a derivative. */
    static void SetEqu(CTPoint xy, CTPoint uv, double *rowU, double *rhsU, double *rowV, double *rhsV);
    static void SetEqu(CTPoint xy, CTPoint uv, CTVector dxy, CTVector duv, double *rowU, double *rhsU, double *rowV,
                       double *rhsV);
    int32_t Inverse(); /* brings everything else in line with the forward map */
    void Attach(const CTransform &other); /* takes the maps, keeps the anchors */
    void Deriv(double x, double y, double dx, double dy, double &du, double &dv) const;
    void CalcPars(int32_t w, int32_t h, double &angle, double &scale, CTLine &l1, CTLine &l2, CTLine &l3,
                  CTLine &l4) const;

private:
    friend QV_EXPORT CTransform operator*(const CTransform &a, const CTransform &b);
    friend QV_EXPORT CTransform Inverse(const CTransform &t);
    int32_t invert(const CTPoint &xy, const CTPoint &uv); /* a pair that lies before both horizons */
    int32_t solvePairs(const CTVector *dxy, const CTVector *duv);
    void swapPairs(int32_t i, int32_t j);
    int32_t set(const CTMap &map); /* without anchors */
    int32_t adopt(const CTMap &map, const CTPoint &xy, const CTPoint &uv);
};

/* b first, then a. */
QV_EXPORT CTransform operator*(const CTransform &a, const CTransform &b);
QV_EXPORT CTransform Inverse(const CTransform &t);

/* How much of a triangle three points are: 0 for a line, 0.87 at most. */
QV_EXPORT double TriangleShape(CTPoint p1, CTPoint p2, CTPoint p3);
/* How many of the points, up to four, lie in general position. */
QV_EXPORT int32_t AnchorRank(int32_t n, const CTPoint *xy);
/* Brings the pairs that determine a transform to the front and answers their number. */
QV_EXPORT int32_t ReduceAnchors(CTPoint *xy4, CTPoint *uv4, int32_t *indices);
QV_EXPORT void TraceText(const char *text);

/* ---- resampling ----
 * Fills an area of dst (null: all) with what the transform finds in src; what it does not find there stays. Both have
 * the same depth: 1, 8 grey or 24. The origin is the pixel of dst where object point (0, 0) lies. 0 with the status in
 * the thread's image error word. */
QV_EXPORT int32_t Image3DTransform(HIMG src, HIMG dst, const RECT *area, tagPOINT origin, const CTransform *t);
QV_EXPORT int32_t Image3DTransform(HIMG src, HIMG dst, const RECT *area, const CTransform *t); /* the area's corner */
QV_EXPORT int32_t Image3DTransform(HIMG src, HIMG dst, const RECT *area, int32_t n, const tagPOINT *xy,
                                   const tagPOINT *uv);

/* ---- photographed pages ----
 *
 * The search works on a black-and-white page. It finds the direction of the text, the top and base lines of its text
 * lines and where they meet, then the edges of its columns and where those meet. Points are in the image unless they are
 * said to be on the page, the plane of the transform. */

/* A black shape that may be a letter. */
struct IMG3D_SHAPE {
    RECT bounds;
    int32_t seedX, seedY; /* where its outline begins */
    int32_t centreX, centreY;
    int32_t linkDistance; /* to the neighbour of the same size; 2147483647 none */
    int32_t weight;
    int32_t link;
    double linkAngle; /* 0 to pi; the largest double for none */
    int32_t height, width;
    int32_t kind;      /* 4 a letter with a neighbour, 1 anything else */
    CTSection display; /* from the neighbour to this one, for drawing */
    int32_t steps;     /* of its outline */
};

struct IMG3D_NODE {
    double x, y;
    int32_t next; /* -1 ends a list */
};

struct IMG3D_SEGMENT {
    double x1, y1, x2, y2;
};

/* A letter as the search for text lines left it; all but the outline is on the page. */
struct IMG3D_LETTER {
    int32_t seedX, seedY;
    int32_t codeOffset, codeCount;
    int32_t hull;  /* first node of the convex outline, in the image; -1 none */
    int32_t chain; /* next letter of the line; -1 none */
    uint32_t flags;
    double left, right, top, bottom;
    int32_t topRight, topLeft, bottomRight, bottomLeft; /* neighbours; -1 none */
    IMG3D_SEGMENT topSegment, bottomSegment;
    int32_t topClass, bottomClass;
    double topSlope, bottomSlope;
};

/* One side of a text column. */
struct IMG3D_EDGE {
    int32_t support; /* letters that begin or end at it */
    double angle;    /* from the upright; the largest double for none */
    int32_t side;    /* 0 left, 1 right */
    CTPoint start, end;
    CTLine line;
    double score;
    CTPoint fit; /* its place across the page and its tilt */
};

enum { /* what to keep of the measurement; any of them also stops it where it has that */
    IMG3D_KEEP_SHAPES = 1,
    IMG3D_KEEP_LETTERS = 2,
    IMG3D_KEEP_LINES = 4,
    IMG3D_KEEP_FITTED_LINES = 8, /* those that were refused start at infinity */
    IMG3D_KEEP_EDGES = 16,
    IMG3D_SHOW_COLUMNS = 32 /* the source image becomes the picture in which the columns are searched */
};

/* Begin with an empty record. Arrays that are kept come from the program allocator and belong to the caller; all others
 * are null. */
struct IMG3D {
    CImage *work; /* 1 bit */
    CImage *source;
    int32_t horizontal;    /* 1 when lines run rather across than down */
    double skew;           /* of the text lines, radians */
    double edgeAngle;      /* of the column edges from the upright, radians */
    CTransform *transform; /* receives the correction */
    CTPoint baseVanishing, edgeVanishing; /* where text lines and column edges meet */
    CTPoint centre;
    IMG3D_SHAPE *shapes;
    int32_t shapeCapacity, shapeCount;
    IMG3D_EDGE *edges;
    int32_t edgeCapacity, edgeCount;
    CTSection *lines; /* top and base lines of the text */
    int32_t lineCount;
    IMG3D_LETTER *letters;
    int32_t letterCount;
    IMG3D_NODE *nodes;
    int32_t textSize; /* height of small letters in pixels */
    void *edgeSearch;
    uint32_t keep;
    int32_t uncorrected; /* 1: the page needs or allows no correction */
};

/* Corrects source into out, which is made anew. Of the record, keep and transform (null where nobody wants it) are read,
 * the rest is filled. With anything to keep, or where uncorrected is 1 afterwards, out stays as it was. */
QV_EXPORT ZOVERR Img3DDeskew(CImage *source, CImage *out, IMG3D *record);
/* The measurement alone: reads work, source, transform and keep. */
QV_EXPORT ZOVERR SearchPosMark(IMG3D &record);
/* Its two stages: the text lines, then, with what the first one left, the column edges. */
QV_EXPORT ZOVERR SearchBaseLines(IMG3D &record);
QV_EXPORT ZOVERR SearchPageEdges(IMG3D &record);
/* The part of the first stage that finds the lines; the transform is the direction of the text. */
QV_EXPORT int32_t BaseLines(IMG3D &record);

/* The text lines of an area of a 1-bit image as count groups of x1, y1, x2, y2, a block that the caller frees with the
 * program allocator. The transform is read as a first guess; it becomes the one whose level lines meet where the text's do,
 * and whose last corner stays. */
QV_EXPORT int32_t BaseLines(CImage *image, const RECT *area, CTransform &transform, int32_t *&sections, int32_t &count);

#endif
#endif
