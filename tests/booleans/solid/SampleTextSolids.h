// Solids that are described by words.
#pragma once

#include <istream>
#include <string>

#include "basalt/Containers.h"
#include "history/LocalGeomGenerator.h"
#include "topology/geometry/Geometry.h"

// A solid with the generator that its tags come from. Without a geometry it could not be made.
struct TaggedSolid {
  Owner<LocalGeomGenerator> m_generator;  // outlives the geometry
  Owner<Geometry> m_geom;
};

// Reads one of these; a point or a vector is three numbers:
//
//   box MIN MAX                              sides along the axes
//   prism VECTOR LOOP                        the planar loop swept by the vector
//   cylinder BASE AXIS REF RADIUS HEIGHT     REF: the direction of angle 0, where a seam lies
//   cone BASE AXIS REF RADIUS1 RADIUS2 HEIGHT   the first radius at the base; either may be 0
//   sphere CENTRE AXIS REF RADIUS            poles on the axis
//   torus CENTRE AXIS REF MAJOR MINOR
//   revolution ORIGIN AXIS DEGREES LOOP      the loop lies in a plane through the axis and may touch it
//   union|difference|intersection SOLID SOLID
//
// A loop is a count, then that many edges, "line START" or "arc START THROUGH". An edge ends where the next one starts. It
// runs either way round.
//
// isPlanar becomes false at the first curved face. Throws std::runtime_error for text that is none of these.
TaggedSolid readSolid(std::istream& text, bool* isPlanar);
TaggedSolid makeSolid(std::string const& text);

// Replaces the first solid by the result, named as above.
Err applyBoolean(std::string const& operation, TaggedSolid& first, TaggedSolid const& second);
