// Which way edges, loops and normals run. Every sign about faces comes from here.
#pragma once

#include "pictor/nodes/brep/GFace.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"

// An edge runs in the loop on side 0 in stored order unless it is flipped, in that on side 1 against it unless flipped.
inline bool edgeRunsWithLoop(GEdge const* edge, int side) { return edge->runsWithLoop(side); }

// From the edge's parameter, 0 to 1 in stored order, to that along the loop, and back.
inline double toLoopParam(GEdge const* edge, int side, double t) { return edge->runsWithLoop(side) ? t : 1 - t; }

// Stored point i of the edge, counted as the edge runs in the loop on that side, in the parameters there.
inline double const* getPntAlongLoop(GEdge const* edge, int side, int i) {
  return edge->getPnt(edge->runsWithLoop(side) ? i : edge->numPnts() - 1 - i)[side];
}

// 0 or 1, or -1 when the edge isn't on the face. Side 0 counts where both hold the face.
inline int getSideOfFace(GEdge const* edge, GFace const* face) { return edge->getSide(face); }

// The surface's normal points along Su x Sv when its orientation flag is set, else against it. Below the apex of a cone it is
// the other way round.
inline bool isNormalAlongParameters(Surface const& surface) {
  auto const* const cone = surfaceCast<ConeSurf>(&surface);
  return surface.getOrientFlag() != (cone && cone->isBelowApex());
}

// The face's normal is the surface's, or the opposite when the face is flipped.
inline bool isFaceNormalFlipped(GFace const* face) { return (face->m_faceFlags & FF_FLIP_ORIENT) != 0; }

// Whether the face's normal points against Su x Sv: what is counter-clockwise on the face then is clockwise in (u, v).
inline bool isFaceAgainstParameters(GFace const* face) {
  Envelope env;  // the face's: a shared surface has none
  bool const isTurnedOver =
      face->surfaceType() == SURF_TYPE_CONESURF && !face->getEnvelope(&env) && ConeSurf::isBelowApex(env);
  return (isFaceNormalFlipped(face) == face->getSurface()->getOrientFlag()) != isTurnedOver;
}

// Outer loops run counter-clockwise about the face's normal, holes clockwise. In (u, v):
inline bool isOuterLoopCCWInParameters(GFace const* face) { return !isFaceAgainstParameters(face); }

// Tells loops of two faces on one surface that run the same way from those that don't, whatever the faces' own senses.
inline bool runsAgainstSurfaceSense(GEdge const* edge, int side) {
  bool const isFlipped = (edge->m_edgeFlags & EF_FLIPPED) != 0;
  return (isFlipped != (side == 1)) != isFaceNormalFlipped(edge->getFace(side));
}
