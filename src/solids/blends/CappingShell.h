// The faces that close an open end of a shell.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class AutoCreasingVersion;
class CurveLoop;
class Face;
class Geometry;

// How the faces and edges of a cap are named in the history.
struct CappingHistInfo {
  int m_faceHistType;
  int m_faceHistKey;
  int m_edgeHistType;  // of edges along a whole curve
  int m_edgeHistKey;
  int m_capIndex;  // tells the caps of a solid apart
};

// The loops are closed, the outer one first. *cap, if given, receives a cap of one face, and null for any other.
Err computeCappingShell(Arr<CurveLoop const*> const& loops, double const (*normal)[3], Geometry* geometry,
                        CappingHistInfo const& histInfo, bool reversedLoops, bool trySingleFaceFirst, Face** cap,
                        AutoCreasingVersion const* version);
