// One fragment of a face against one face in front of it.
#pragma once

#include "VHLR/bsp/GBspTreeVhlr.h"

// Settles what the face covers of the fragment and sends the rest on through tree.paintFragment, from `start`. True: the
// fragment is used up, and its owner empty. False: the face covers nothing of it.
bool hidePolygon(GBspTreeVhlr& tree, Owner<GPolygonVhlr>& fragment, GBspTreeObjVhlr const& face,
                 OccluderList const& occluders, TransparentList* transparent, int start);
// With surface parameters.
bool hidePolygonUV(GBspTreeVhlr& tree, Owner<GPolygonVhlr>& fragment, GBspTreeObjVhlr const& face,
                   OccluderList const& occluders, TransparentList* transparent, int start);

// Where the first polygon lies against the plane of the face: CLIP_NOTHING nowhere in front of it, CLIP_ALL nowhere
// behind it, else CLIP_CUT. The distances are those of the corners, in their order; may be null.
int classifyAgainstPlane(GBspTreeObjVhlr const& polygon, GBspTreeObjVhlr const& face, Arr<double>* distances,
                         double tolerance);

// -1 behind the face's plane, 1 in front of it, 0 on it. In a perspective view the depths are compared as they appear.
int getPointSide(GBspTreeObjVhlr const& face, double const p[3], double tolerance, double* distance);

// Tints the fragment by the transparent faces above it and lets it show the lowest of them. It may leave another fragment,
// to be painted before: what it was without them.
void blendTransparentCover(GPolygonVhlr& fragment, TransparentList const& transparent, Owner<GPolygonVhlr>* before);

// What is seen of a colour through a face: red, green and blue mixed in the proportion of the face's transparency. The
// transparency stays the first colour's.
uint32_t blendColors(uint32_t color, uint32_t faceColor);
