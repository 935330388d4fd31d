// Bodies: solids, voids and open shells.
#pragma once

#include "pictor/nodes/brep/GBRep.h"

class Edge;
class GeomTable;

class Geometry : public GBRep {
 public:
  void getAllEdges(Arr<Edge const*>* edges) const;
  // Forgets, in the table, the nodes under the tags of the faces, their regions and the edges.
  void clearGeomTableOfMembers(GeomTable* table) const;
};
