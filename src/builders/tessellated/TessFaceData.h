// What the stages of a build know about one face of the set.
#pragma once

#include "basalt/Geometry.h"
#include "surfaces/analytic/Plane.h"

// What a face set is good for, as far as the stages have come.
enum FaceSetStatus : int {
  FSS_GEOMETRY = 0,
  FSS_NOTHING = 1,
  FSS_MESH_ONLY = 3,
};

struct TessLoopData {
  enum Flag : int { LOOP_DROPPED = 0, LOOP_KEPT = 1, LOOP_REVERSED = -1 };  // reversed: when the face is built

  int m_flag = LOOP_DROPPED;
  Arr<int> m_vertexIds;  // for each vertex the index of its shared point, or -k-1 for the unshared point k
  Arr<UV> m_projected;   // the vertices in the plane's parameters
  double m_box[4] = {};  // theirs: least u, least v, greatest u, greatest v
};

struct TessFaceData {
  Owner<Plane> m_plane;  // best fit; the outer loop runs counter-clockwise about its normal once it is oriented
  Arr<TessLoopData> m_loops;
  int m_flip = -1;        // -1 not visited, 0 the face keeps its orientation, 1 it is reversed
  int m_component = -1;   // connected part of the set
  int m_sourceFace = -1;  // the face that this one was split off
};

// Lets go of the plane and of all that is known of the loops.
void clearFaceData(TessFaceData& data);
