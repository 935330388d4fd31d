// Single graphics nodes in files, for looking into problems, and the preparation of what can stand there.
#pragma once

#include <atomic>

#include "basalt/Containers.h"
#include "pictor/nodes/GGroup.h"

class Geometry;

class DbgGeometryObjectFileOperator {
 public:
  static AString const FileExtension_Geometry;
  static AString const FileExtension_Mesh;
  static AString const FileExtension_GGroup;
  static AString const FileExtension_VertexFile;

  // Writes a body, a mesh or a group of curves alone. The extension for its kind is added to the path.
  static Err writeGNodeIntoFile(AString const& path, GNode const* node);
  // The path is taken as it is. ERR_NONE_FOUND: no such file.
  static Err loadGNodeFromFile(AString const& path, Owner<GNode>& node);
  static int getWriteCounter() { return m_writeCounter; }  // files that were opened for writing

  // True also for the group of one point; false for an empty one.
  static bool isFlatGroupWithCurvesPointsAndPolyLinesOnly(GGroup const* group);
  // With tags and styles. A group that isn't flat leaves an empty copy.
  static Err copyCurvesPointsAndPolyLinesOnlyFlatGGroup(GGroup const* group, Owner<GGroup>& copy);
  // One curve for each edge, with its tag, the last edge first.
  static Err collectGeometryEdgesAsGroupOfCurves(Geometry const* geometry, Owner<GGroup>& group);

 private:
  static std::atomic<int> m_writeCounter;
};
