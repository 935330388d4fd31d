// Collects curves and points into one representation.
#pragma once

#include "builders/ShapeBuilder.h"
#include "pictor/nodes/GRep.h"

class GCurve;
class GPoint;

class WireframeBuilder : public ShapeBuilder {
  A_RUNTIME(WireframeBuilder, ShapeBuilder)

  WireframeBuilder();

  // They add copies, and refuse with an exception what the checks below don't accept.
  void addCurve(GCurve const* curve);
  void addPoint(GPoint const* pnt);
  void reset();  // deletes the representation

  static bool validateCurve(GCurve const* curve);
  static bool validatePoint(GPoint const* pnt);

  // The representation may be taken out of its owner. There is none before the first curve or point.
  Owner<GRep>& getGRep() { return getGRep_(); }
  Owner<GRep>& getOrCreateGRep() { return getOrCreateGRep_(); }
  bool isEmpty() const { return isEmpty_(); }

 private:
  void addCurve_(GCurve const* curve);
  void addPoint_(GPoint const* pnt);
  void reset_() { m_rep.reset(); }
  static bool validateCurve_(GCurve const* curve);
  static bool validatePoint_(GPoint const* pnt);
  Owner<GRep>& getGRep_() { return m_rep; }
  Owner<GRep>& getOrCreateGRep_();
  bool isEmpty_() const { return !m_rep || m_rep->numSubNodes() == 0; }

  Owner<GRep> m_rep;
};
