// Runs all Booleans between the faces of two geometries for the lines that they journal.
#pragma once

class Geometry;

struct FaceBooleanTestHarness {
  FaceBooleanTestHarness(Geometry const* geomA, Geometry const* geomB);
};
