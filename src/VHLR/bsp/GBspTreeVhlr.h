// The tree of all faces of a viewport pass: it paints them, and tells what they hide.
#pragma once

#include <cstdint>

#include "VHLR/bsp/FacesVhlr.h"
#include "VHLR/bsp/GBspTree.h"
#include "VHLR/bsp/GLineVhlr.h"
#include "VHLR/bsp/GPointVhlr.h"
#include "VHLR/bsp/GPolygonVhlr.h"

class GOutputVhlr;
class PumpTracing;

// The faces of a leaf, after the sort in the order in which they are tried; only faces stand in these trees.
using OccluderList = Arr<GBspTreeObj*>;
inline GBspTreeObjVhlr const* getOccluder(OccluderList const& occluders, int i) {
  return static_cast<GBspTreeObjVhlr const*>(occluders[i]);
}

// After sortAndPaint, lines may be traced and points tested on any number of threads at once. Polygons are painted on
// one thread, while no other paints.
class GBspTreeVhlr : public GBspTree {
 public:
  // The output isn't owned. Painting objects, each face is painted where it is visible. Else every cell is divided among
  // the faces that are seen in it, the background among them.
  GBspTreeVhlr(GOutputVhlr* output, Outline const& box, bool paintObjects);

  // A face that is seen edge-on is left out.
  void insert(GBspTreeObjVhlrBase* face);

  GOutputVhlr* getOutput() const { return m_output; }

  // Once, after all faces are in: sorts the leaves and hands the visible polygons to the output. The background face has
  // four corners, of which only the depths count.
  void sortAndPaint(GBspTreeObjVhlr const& background);

  // Negative when a comes first. No strict order: sort with stableInsertionSort.
  static int compareOccluders(GBspTreeObjVhlr const& a, GBspTreeObjVhlr const& b);
  static int compareOccludersByArea(GBspTreeObjVhlr const& a, GBspTreeObjVhlr const& b);

  // Paints what is visible of a face that isn't in the tree, and flushes the output, unless the face's attribute says
  // otherwise. The attribute tells afterwards whether anything was visible. Nothing is of a face that is seen edge-on.
  void paintPolygon(GBspTreeObjVhlr const& face) const;

  // Hands the visible pieces of a line to the pump.
  void traceLine(PumpTracing& pump, GLineVhlr const& line) const {
    traceLineNode(pump, line, getRoot(), getRootCell());
  }
  // Whether a face whose sift flags share a bit with the mask hides the point.
  bool isPointHidden(GPointVhlr const& point, uint32_t siftMask) const {
    return isPointHidden(point, getRoot(), getRootCell(), siftMask);
  }

 private:
  void sortAndPaintNode(GBspTreeCell const& cell, GBspTreeNode& node, GBspTreeObjVhlr const& background);
  void collectPaintable(OccluderList const& occluders, Arr<GBspTreeObjVhlr const*>* paintable) const;
  void paintPolygonNode(GPolygonVhlr const& copy, GBspTreeNode const& node, GBspTreeCell const& cell) const;
  // Takes a fragment that lies in one cell through the cell's faces; what is left of it goes to the output.
  void paintFragment(Owner<GPolygonVhlr> fragment, OccluderList const& occluders, bool paintObjects) const;

  void traceLineNode(PumpTracing& pump, GLineVhlr const& line, GBspTreeNode const& node,
                     GBspTreeCell const& cell) const;

  bool isPointHidden(GPointVhlr const& point, GBspTreeNode const& node, GBspTreeCell const& cell,
                     uint32_t siftMask) const;
  bool isPointHiddenInLeaf(GPointVhlr const& point, OccluderList const& occluders, uint32_t siftMask) const;

  GOutputVhlr* const m_output;
  bool const m_paintsObjects;
};
