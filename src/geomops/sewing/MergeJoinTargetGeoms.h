// Two bodies that follow curves joined where the curves meet, such as two walls at a corner or a T.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/WhichEnd.h"

class Face;
class GCurve;
class Geometry;

// Each body reaches through the other at the join, and of the union only what comes from the target faces stays active. Each
// curve comes with its end at the join; NOT_AN_ENDPOINT where the other curve ends inside it. A target face that falls apart
// keeps the piece on the side from which the join curve comes.
//
// The result loses what it held. After a failure it may hold a part; the bodies given never change.
Err mergeJoinTargetGeoms(Geometry const* pTargetGeom0, crs::Set<Face const*> const& targetFaces0, GCurve const* pCurve0,
                         WhichEnd end0, Geometry const* pTargetGeom1, crs::Set<Face const*> const& targetFaces1,
                         GCurve const* pCurve1, WhichEnd end1, GCurve const* pJoinCurve, WhichEnd joinEnd,
                         Geometry* pResult);
