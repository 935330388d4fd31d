// Open curve loops on a set of faces, and what their ends are tied to.
#pragma once

#include "basalt/Vectors.h"
#include "curves/loops/CurveLoop.h"

// A record of one of the chains that bound the faces, and the place on its edge, from 0 to 1 in stored order.
struct BoundaryPlace {
  int m_chain = -1;  // -1: none
  int m_record = -1;
  double m_param = 0;

  bool isSet() const { return m_chain >= 0; }
};

struct LoopEndId {
  int m_loop = -1;  // -1: none
  int m_end = -1;   // 0: start, 1: end

  bool isSet() const { return m_loop >= 0; }
  bool operator==(LoopEndId const&) const = default;
};

struct LoopEnd {
  XYZ m_pnt;
  BoundaryPlace m_place;
  LoopEndId m_partner;

  bool isFree() const { return !m_place.isSet() && !m_partner.isSet(); }
};

struct OpenLoop {
  CurveLoop* m_loop = nullptr;
  bool m_isActive = false;  // takes part, being open and with curves
  bool m_isMerged = false;  // its curves went into another loop
  double m_tol = 0;
  LoopEnd m_ends[2];

  GCurve* getCurve(int end) const { return end == 0 ? m_loop->first() : m_loop->last(); }
  void updateEnd(int end) { getCurve(end)->evaluate(/*normalized=*/true, end, m_ends[end].m_pnt); }
  // Cuts off what lies between the end and t.
  Err trimEnd(int end, double t) {
    double const range[2] = {end == 0 ? t : 0, end == 0 ? 1 : t};
    if (Err const err = getCurve(end)->trim(/*normalized=*/true, range)) return err;
    updateEnd(end);
    return ERR_SUCCESS;
  }
};

inline LoopEnd& getLoopEnd(Arr<OpenLoop>& loops, LoopEndId id) { return loops[id.m_loop].m_ends[id.m_end]; }

inline void tieLoopEnds(Arr<OpenLoop>& loops, LoopEndId first, LoopEndId second) {
  getLoopEnd(loops, first).m_partner = second;
  getLoopEnd(loops, second).m_partner = first;
}

// Parameters on an edge, with some slack at its ends.
inline bool isWithinEdge(double t) { return t >= -DOUBLE_EPS && t <= 1.000000001; }
