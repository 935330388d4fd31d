// One tag for each face and edge of a geometry.
#pragma once

#include "basalt/Containers.h"

class Edge;
class EdgeHist;
class Face;
class FaceHist;
class GNode;
class Geometry;

// The history of a copy may be that of one that is left from before, and gives it the same tag. Then the tag stays with the
// older one, and takes the place of the last number in the history of the copy, which gets another one.
class TagsInUse {
 public:
  // Of all nodes; inactive ones keep their tags too.
  void collect(Geometry* geom);
  // For each new node, with the history that it was made with, before anything is sorted by its tag.
  void add(Face* face, FaceHist const& hist);
  void add(Edge* edge, EdgeHist const& hist);
  // Before the edge is deleted.
  void remove(Edge const* edge);

 private:
  template <class Hist, class Update>
  void add(GNode* node, Hist hist, Update update);

  Geometry* m_geom = nullptr;
  crs::Map<int, GNode*> m_nodes;
};
