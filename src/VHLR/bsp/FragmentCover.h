// One fragment of a face against one face in front of it.
#pragma once

#include "VHLR/bsp/GPolygonVhlr.h"

// What goes on to the next face.
struct FragmentPiece {
  Owner<GPolygonVhlr> m_fragment;
  GBspTreeObjVhlr const* m_transparentCover = nullptr;  // lies above; may be null
};

// Cuts the fragment along the outline of the face and appends the pieces that are left, those beside the face first.
// Painting objects, the part under an opaque face is hidden. Else it goes over to that face. False, with nothing
// appended: the face covers nothing of the fragment.
bool hidePolygon(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face, bool paintObjects,
                 Arr<FragmentPiece>* pieces);

// Where the first polygon lies against the plane of the face: CLIP_NOTHING nowhere in front of it, CLIP_ALL nowhere
// behind it, else CLIP_CUT. The distances are those of the corners, in their order; may be null.
int classifyAgainstPlane(GBspTreeObjVhlr const& polygon, GBspTreeObjVhlr const& face, Arr<double>* distances,
                         double tolerance);

// Whether the face lies on the fragment, while neither hides the other by its depth: a film, a mat or a picture in the same
// plane or, where objects are painted, a pane over an underlay. The later one lies on top, but what is opaque not on a
// picture. Where objects are painted, opaque ones are painted over each other and don't count.
bool isUnderFilm(GBspTreeObjVhlr const& fragment, GBspTreeObjVhlr const& face, bool paintObjects);

// -1 behind the face's plane, 1 in front of it, 0 on it. In a perspective view the depths are compared as they appear, and
// no finer than by a depth buffer unless the answer is to be exact.
int getPointSide(GBspTreeObjVhlr const& face, double const p[3], double tolerance, double* distance,
                 bool isExact = false);

// Transparent faces that a fragment lies under; not owned.
using TransparentList = Arr<GBspTreeObjVhlr const*>;

// Mixes in the colours of faces that all cover the fragment, from the lowest up.
void tintFragment(GPolygonVhlr& fragment, TransparentList cover);

// Where a cell is divided: tints the fragment by those faces that lie above its centre and lets it show the lowest of
// them. It may leave another fragment, to be painted before: what it was without them.
void blendTransparentCover(GPolygonVhlr& fragment, TransparentList const& transparent, Owner<GPolygonVhlr>* before);

// What is seen of a colour through a face: red, green and blue mixed in the proportion of the face's transparency. The
// transparency stays the first colour's.
uint32_t blendColors(uint32_t color, uint32_t faceColor);
