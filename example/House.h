// A small house: walls under a gabled roof, a porch on two columns, a moulding and a sign. Lengths are feet, z is up, and
// the front looks to -y.
#pragma once

#include <array>

#include "history/LocalGeomGenerator.h"
#include "pictor/nodes/GGroup.h"
#include "topology/geometry/Geometry.h"

// Throws unless all went well.
void require(Err err, char const* what);

// One element of the house. Its generator outlives each body that is built for it: faces find their tags again.
class Part {
 public:
  explicit Part(char const* name) : m_name(name) {}
  ~Part();

  char const* getName() const { return m_name; }
  Geometry& getBody() const { return *m_body; }
  LocalGeomGenerator& getTags() { return m_tags; }
  Geometry& startAnew();

 private:
  char const* m_name;
  LocalGeomGenerator m_tags;
  Owner<Geometry> m_body;
};

class House {
 public:
  House();
  // Builds the walls anew, with their side window that far from the front.
  void buildWalls(double windowPosition);

  Part& getWalls() { return m_walls; }
  std::array<Part*, 6> getParts() { return {&m_roof, &m_walls, &m_gable, &m_moulding, &m_columns, &m_sign}; }
  // Copies of all bodies, each in a representation of its own.
  Owner<GGroup> makeModel();

 private:
  void buildRoof();
  void buildGable();
  void buildMoulding();
  void buildColumns();
  void buildSign();
  void cutOpenings();
  void raiseToRoof(Part& part);

  Part m_roof{"roof"}, m_walls{"walls"}, m_gable{"gable"}, m_moulding{"moulding"}, m_columns{"columns"}, m_sign{"sign"};
  double m_windowPosition = 8;
};
