// Whether two bodies meet.
#pragma once

#include "basalt/Codes.h"

class Geometry;
class Trf;

struct AreSolidsDisjointOptions {
  Trf const* m_pTrf0 = nullptr;  // moves a copy of the first geometry
  // An inverted geometry stands for the space outside of it.
  bool m_bGeom0Inverted = false;
  bool m_bGeom1Inverted = false;
  // Turns a copy of an inverted geometry inside out, in place of passing the flag on.
  bool m_bFlipGeom0 = false;
  bool m_bFlipGeom1 = false;
  bool m_bUseSlowTest = false;            // decides by a Boolean at once
  bool m_bTouchingIsNotDisjoint = false;  // faces that coincide are a contact
  bool m_bHandleNonManifoldConditions = true;
};

// Component by component, the first geometry moved by the transform, which may be null. Geometries that only touch don't
// intersect.
Err areGeomsIntersecting(Geometry const* geom0, Geometry const* geom1, Trf const* trf0, bool& areIntersecting,
                         bool handleNonManifoldConditions);
// Refuses bodies whose faces meet in a closed curve that no edge crosses, such as pipes that graze each other:
// areGeomsIntersecting finds them.
Err areSolidsDisjoint(Geometry const* geom0, Geometry const* geom1, AreSolidsDisjointOptions const& options,
                      bool* areDisjoint);
// By a Boolean.
Err areSolidsDisjointSlow(Geometry const* geom0, Geometry const* geom1, bool geom0Inverted, bool geom1Inverted,
                          bool touchingIsNotDisjoint, bool* areDisjoint, bool handleNonManifoldConditions);
