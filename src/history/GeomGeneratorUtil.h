// From the tags of a generator back to its keys, for many tags at once, and what the host does with them.
#pragma once

#include "history/GeomGenerator.h"

// The keys by their tags, as they are now. The first key of a tag counts.
class GeomHistReverseLookup {
 public:
  explicit GeomHistReverseLookup(GeomGenerator const& generator);

  // False, and the output stays as it is: no such tag.
  bool findFaceHistForTag(int tag, FaceHist& hist) const;
  bool findEdgeHistForTag(int tag, EdgeHist& hist) const;
  bool findCurveHistForTag(int tag, CurveHist& hist) const;

 private:
  crs::Map<int, FaceHist> m_faces;
  crs::Map<int, EdgeHist> m_edges;
  crs::Map<int, CurveHist> m_curves;
};

// The tag that the edge or the point with this key has, or will get when it is made.
int reserveTag(GeomGenerator& generator, EdgeHist const& hist);
int reserveTag(GeomGenerator& generator, CurveHist const& hist);

// Adds to the nodes, pairs of element and tag, the parents that the generator reports for those it made in this element.
// Only parents in the same element count, and their own parents are not looked for.
void getAllParentNodes(GeomGenerator const& generator, ElementId element, crs::Set<ElementIdIntPair>& nodes);

// At its end the tags of a generator lead to no nodes any more.
class ClearGeomTablePointersOnExitScope {
 public:
  explicit ClearGeomTablePointersOnExitScope(GeomGenerator* generator) : m_pGenerator(generator) {}
  ~ClearGeomTablePointersOnExitScope();

 private:
  GeomGenerator* m_pGenerator;  // may be null
};
