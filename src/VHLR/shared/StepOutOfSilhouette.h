// What a bent face hides of its own silhouettes.
#pragma once

#include "basalt/Geometry.h"

class Face;

// A surface touches the lines of sight through its silhouettes. Moves a point of one so far out that the line of sight from
// there meets only what else of the surface is in front. False: there is no such place. Towards the viewer, of any length.
bool stepOutOfSilhouette(Face const& face, XYZ toViewer, XYZ& pnt);

// How far the surface reaches in front of a seam whose chords lie within the tolerance beside it: furthest where the seam is
// an outline.
double findReachBesideSeam(Face const& face, XYZ toViewer, XYZ pnt);

// How far the face comes towards the viewer, straight on from a point of it. Of the two faces beside an outline only the one in
// front does. UNSET_DOUBLE if that can't be told.
double findDepthInFront(Face const& face, XYZ toViewer, XYZ const& pnt);
