/*
 * Stores single nodes in files through an archive, reads them back, and builds groups of copies.
 * writeGNodeIntoFile finds the kind of the node, which decides the extension, and hands over to
 * storeNode; loadGNodeFromFile wants the full name, extension included. The group that
 * collectGeometryEdgesAsGroupOfCurves makes of a body can be written as it is, whereas a copied
 * flat group can be only when all its nodes are curves. The calls share nothing that changes but
 * the atomic count of writes.
 */
#include "gnodeutil/DbgGeometryObjectFileOperator.h"

#include <filesystem>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "basalt/system/AFile.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "DbgGeometryObjectFileOperator";

AString const DbgGeometryObjectFileOperator::FileExtension_Geometry = ".dbgGeom";
AString const DbgGeometryObjectFileOperator::FileExtension_Mesh = ".dbgMesh";
AString const DbgGeometryObjectFileOperator::FileExtension_GGroup = ".dbgGGroup";
AString const DbgGeometryObjectFileOperator::FileExtension_VertexFile = ".dbgVertexFile";
std::atomic<int> DbgGeometryObjectFileOperator::m_writeCounter{0};

static constexpr int BUFFER_SIZE = 4096;

// True for a group without sub nodes; a null sub node fails the cast and makes it false.
static bool hasOnlyCurves(GGroup const& group) {
  for (int i = group.numSubNodes(); i-- > 0;)
    if (!dynamic_cast<GCurve const*>(group.getSubNode(i))) return false;
  return true;
}

static Err storeNode(AFile& file, GNode const& node) {
  // Archive and serializer end with this function, while the file is still open; the caller closes
  // it only afterwards.
  MyArchive archive(file, MyArchive::store, BUFFER_SIZE);
  StdSerializer serializer(archive);
  return AArchive(serializer).StoreModel(&node, node.getRuntimeClass());
}

Err DbgGeometryObjectFileOperator::writeGNodeIntoFile(AString const& path, GNode const* node) {
  if (path.isEmpty() || !node) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  bool const isGeometry = dynamic_cast<Geometry const*>(node), isMesh = dynamic_cast<GPolyMesh const*>(node);
  auto const* const group = dynamic_cast<GGroup const*>(node);
  if (!isGeometry && !isMesh && !group)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "GNode of unsupported class - abused by bad arguments");
  if (group && !hasOnlyCurves(*group))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Group to write contains either empty or non-gcurve sub nodes. Currently does not supported");

  AString const fileName = path + (isGeometry ? FileExtension_Geometry
                                   : isMesh   ? FileExtension_Mesh
                                              : FileExtension_GGroup);
  AFile file;
  if (file.open(fileName, AFile::CREATE))
    return A_FAIL(ERR_FAILURE, 8, "Did not manage to open file(s) for geometry dumps");
  // Counted once the file is open, so a write that fails later is included.
  ++m_writeCounter;
  // With an error code, current_path() doesn't throw when the folder can't be found; the message
  // then shows an empty one.
  std::error_code noFolder;
  dbgPrintf(
      "DbgGeometryObjectFileOperator::writeGNodeIntoFile() - writing geometry=%d or mesh=%d or group=%d into file "
      "'%s' in '%s'\n",
      isGeometry, isMesh, group != nullptr, fileName.c_str(), std::filesystem::current_path(noFolder).string().c_str());
  bool const isStored = !storeNode(file, *node);
  // close() stands first so that it runs even when storing failed; success needs both.
  return !file.close() && isStored ? ERR_SUCCESS : ERR_FAILURE;
}

Err DbgGeometryObjectFileOperator::loadGNodeFromFile(AString const& path, Owner<GNode>& node) {
  // Emptied first, so that no failure leaves the caller with an earlier node.
  node.reset();
  if (path.isEmpty()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  AFile file;
  if (file.open(path, AFile::READ))
    return A_FAIL(ERR_NONE_FOUND, 8, "Did not manage to open file(s) with geometry dumps");
  MyArchive archive(file, MyArchive::load, BUFFER_SIZE);
  // The cast checks nothing itself; it relies on load() being asked for the class of GNode.
  // Without a node the result is ERR_FAILURE.
  node.reset(static_cast<GNode*>(StdSerializer(archive).load(GNode::s_GetARunTimeClass())));
  return node ? ERR_SUCCESS : ERR_FAILURE;
}

// A null node fails all three casts.
static bool isCurvePointOrPolyLine(GNode const* node) {
  return dynamic_cast<GCurve const*>(node) || dynamic_cast<GPoint const*>(node) || dynamic_cast<GPolyLine const*>(node);
}

bool DbgGeometryObjectFileOperator::isFlatGroupWithCurvesPointsAndPolyLinesOnly(GGroup const* group) {
  if (!group || group->numSubNodes() == 0) return false;
  for (int i = group->numSubNodes(); i-- > 0;)
    if (!isCurvePointOrPolyLine(group->getSubNode(i))) return false;
  return true;
}

// Only for nodes that passed isCurvePointOrPolyLine: what is neither curve nor point is taken for
// a polyline unchecked.
static Owner<GNode> copyNode(GNode const& node) {
  if (auto const* const curve = dynamic_cast<GCurve const*>(&node)) return curve->copy();
  if (auto const* const pnt = dynamic_cast<GPoint const*>(&node)) return pnt->copy();
  return static_cast<GPolyLine const&>(node).copy();
}

Err DbgGeometryObjectFileOperator::copyCurvesPointsAndPolyLinesOnlyFlatGGroup(GGroup const* group,
                                                                              Owner<GGroup>& copy) {
  copy.reset();
  if (!group || group->numSubNodes() == 0) return ERR_FAILURE;
  // From here a failure leaves a group with the tag and no sub nodes; the return above leaves no
  // group at all.
  copy.reset(new GGroup);
  copy->setTag(group->getTag());
  if (!isFlatGroupWithCurvesPointsAndPolyLinesOnly(group)) return ERR_FAILURE;
  OwnerArr<GNode> copies;
  for (int i = 0; i < group->numSubNodes(); ++i) {
    GNode const& node = *group->getSubNode(i);
    copies.append(copyNode(node));
    copies[i]->setTag(node.getTag());
    copies[i]->setGStyleId(node.getGStyleId());
  }
  copy->attachSubNodes(copies);
  return ERR_SUCCESS;
}

Err DbgGeometryObjectFileOperator::collectGeometryEdgesAsGroupOfCurves(Geometry const* geometry, Owner<GGroup>& group) {
  if (!geometry) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments - geometry is missing");
  // Replaces what the caller had, but only when there is a geometry.
  group = Owner<GGroup>(new GGroup);
  group->setTag(0);
  Arr<Edge const*> edges;
  geometry->getAllEdges(&edges);
  for (int i = edges.size(); i-- > 0;) {
    if (!edges[i]) {
      A_WARN(8, "And where is my edge?");
      continue;
    }
    Owner<GCurve> curve =
        edges[i]->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                               /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!curve) {
      A_WARN(8, "Did not manage to convert an edge into a curve. Strange");
      continue;
    }
    curve->setTag(edges[i]->getTag());
    group->attachSubNode(curve.release());
  }
  // Edges that are missing or can't be converted were skipped, so the group may hold fewer curves
  // than the body has edges.
  return ERR_SUCCESS;
}
