// What the ways of tracing an intersection between two points have in common.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Surface;
class TessEpsCntrl;

// The piece of the surfaces' intersection that is asked for. Both ends lie on both surfaces.
struct IntersectionPiece {
  EdgePntVec start;  // its direction counts only with hasDir, and then mostly by its sense
  bool hasDir = false;
  EdgePnt end;

  IntersectionPiece(EdgePnt const& startPnt, double const (*startDir)[2], EdgePnt const& endPnt) : end(endPnt) {
    start.m_pnt = startPnt;
    if (startDir) setDir(EdgePnt(startDir[0], startDir[1]));
  }
  void setDir(EdgePnt const& dir) {
    start.m_dir = dir;
    hasDir = true;
  }
  void swapSides() {
    start.swapSides();
    end.swapSides();
  }
  // End less start.
  EdgePnt getChange() const { return EdgePnt::linCom(end, 1, start.m_pnt, -1); }
};

// Points along lines, circles and ellipses from the start to the end; periodic parameters run on without a jump. Of isArc
// only a circle is reported. ERR_NOT_APPLICABLE: the two kinds have no closed form, or not here.
Err traceClosedForm(Surface const& s1, Surface const& s2, IntersectionPiece const& piece, TessEpsCntrl const& tol,
                    Arr<EdgePnt>* pnts, bool* isArc);

// Where two surfaces touch along an isoparametric line of at least one of them, or with atAnyAngle meet along it.
// ERR_NOT_APPLICABLE: they don't.
Err traceTangentIsoline(Surface const& s1, Surface const& s2, IntersectionPiece const& piece, TessEpsCntrl const& tol,
                        bool atAnyAngle, Arr<EdgePnt>* pnts, bool* isArc);
