// Both bodies in a plane across an edge.
#pragma once

#include "basalt/Codes.h"
#include "basalt/geometry/UV.h"
#include "basalt/geometry/XYZ.h"

class Face;
class TessEpsCntrl;
struct PntOnEdge;

// Where a face of one operand lies against the wedge of the other.
enum RelPosAroundEdge : int {
  RelPosInside = 0,
  RelPosOutside = 1,
  RelPosOnSide0 = 2,  // coincides with the side-0 face, to second order
  RelPosOnSide1 = 3,
};

// Each operand has two traces in the plane. Its material lies counter-clockwise from the trace of side 0 to that of side 1.
// Opposite traces of one face: the face passes straight through the edge. Equal ones: a sheet.
struct EdgeXSec {
  XYZ m_planeVec1;
  XYZ m_planeVec2;                    // planeVec1 x the edge's tangent
  Face* m_faces[2][2] = {};           // [operand][side], null while unset
  UV m_uvs[2][2];                     // on these faces
  UV m_dirs[2][2];                    // of the traces, in the axes of the plane
  bool m_setByReflection[2][2] = {};  // copied from the operand's other side

  // Both of unit length.
  Err setPlaneVecs(XYZ const& vec1, XYZ const& vec2);
};

// Whether the two faces of an intersection edge are tangent there: then their traces coincide and say nothing.
Err areFacesTangentAtVertex(PntOnEdge const& pnt, bool* areTangent);

// Fills the unset side of an operand from its other side. The plane vectors must be given, but don't count.
Err setEdgeXSecElmtByReflection(int operand, int side, XYZ const* planeVec1, XYZ const* planeVec2, EdgeXSec* xsec);

// The face of the operand on this side against both faces of the other operand.
Err getRelPosAroundEdge(EdgeXSec const* xsec, int operand, int side, TessEpsCntrl const* tols,
                        RelPosAroundEdge* relPos);

// Of the traces of two faces. When these lie on different sides, one of the values is negated: the first with negateFirst.
// Each of the results may be null, but not all.
Err compareCurvatures(EdgeXSec const* xsec, int operand1, int side1, int operand2, int side2, bool negateFirst,
                      TessEpsCntrl const* tols, double* curvature1, double* curvature2, double* difference);
