// Graphics nodes that were found fit for the representation of an element.
#pragma once

#include "basalt/Containers.h"

class GCurve;
class GNode;
class GPoint;
class Geometry;

// Keeps copies. Each check can also be asked alone.
class ValidatedShape {
 public:
  ValidatedShape();
  ValidatedShape(ValidatedShape&&) = default;
  ValidatedShape& operator=(ValidatedShape&&) = default;
  ~ValidatedShape();

  // --- Checks. What is refused is reported.

  // Bodies, meshes, instances, curves, points, and flat groups of curves and points.
  bool validateGNode(GNode const* node) const;
  // Bounded, with some length, and within the design size.
  bool validateCurve(GCurve const* curve) const;
  bool validatePoint(GPoint const* pnt) const;
  // An open shell will do.
  bool isValidGeometry(Geometry const* geometry) const;

  // --- Nodes

  // Copies the nodes that pass the checks and answers how many.
  int addShape(Arr<GNode const*> const& nodes) { return addShapeInternal_(nodes); }
  int addShape(OwnerArr<GNode> const& nodes);
  void addValidatedShape(OwnerArr<GNode> const& nodes) { addValidatedShape_(nodes); }  // copies them unchecked
  Arr<GNode*> getNodes() const { return getNodes_(); }
  bool isEmpty() const { return isEmpty_(); }

  // --- Settings for whoever uses the shape; the checks here don't heed them.

  bool getAllowDegenerateCurvesAndEdges() const { return m_allowDegenerateCurvesAndEdges; }
  void setAllowDegenerateCurvesAndEdges(bool allow) { m_allowDegenerateCurvesAndEdges = allow; }
  bool getAllowShortCurvesAndEdges() const { return m_allowShortCurvesAndEdges; }
  void setAllowShortCurvesAndEdges(bool allow) { m_allowShortCurvesAndEdges = allow; }
  bool getAllowBorderlineEdgeLoopIntersections() const { return m_allowBorderlineEdgeLoopIntersections; }
  void setAllowBorderlineEdgeLoopIntersections(bool allow) { m_allowBorderlineEdgeLoopIntersections = allow; }

 private:
  bool validateGNode_(GNode const* node) const;
  bool validateCurve_(GCurve const* curve) const;
  bool validatePoint_(GPoint const* pnt) const;
  bool isValidGeometry_(Geometry const* geometry) const;  // false for null
  int addShapeInternal_(Arr<GNode const*> const& nodes);
  void addValidatedShape_(OwnerArr<GNode> const& nodes);
  Arr<GNode*> getNodes_() const;
  bool isEmpty_() const { return m_nodes.empty(); }

  OwnerArr<GNode> m_nodes;
  bool m_allowDegenerateCurvesAndEdges = false;
  bool m_allowShortCurvesAndEdges = true;
  bool m_allowBorderlineEdgeLoopIntersections = true;
};
