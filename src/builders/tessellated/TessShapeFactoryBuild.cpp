// The build of all face sets: one body and one mesh at most.
#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/BuiltGeometryValidation.h"
#include "builders/tessellated/CavityWalls.h"
#include "builders/tessellated/FaceSetBuild.h"
#include "builders/tessellated/ShapeBuildLogOutput.h"
#include "builders/tessellated/TessDebugModes.h"
#include "builders/tessellated/TessShapeFactory.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "TessShapeFactory";

void TessShapeFactory::getOutputSizeEstimates(int64_t& geometrySize, int64_t& meshSize) const {
  int64_t faceCount = 0, loopCount = 0, pointCount = 0;
  for (Arr<TessFaceDesc> const& faceSet : m_faceSets) {
    faceCount += faceSet.size();
    for (TessFaceDesc const& face : faceSet) {
      loopCount += face.getBoundary().size();
      for (Arr<XYZ> const& loop : face.getBoundary()) pointCount += loop.size();
    }
  }
  geometrySize = 96 * loopCount + 208 * faceCount + 84 * pointCount + 80;
  meshSize = 29 * pointCount - 50 * faceCount;
}

Err TessShapeFactory::checkOutputSize(Mode& mode) const {
  constexpr int64_t LIMIT = 25'000'000;
  int64_t geometrySize, meshSize;
  getOutputSizeEstimates(geometrySize, meshSize);
  if (mode == SOLIDS_ONLY && geometrySize > LIMIT)
    return A_FAIL(ERR_TOO_LARGE, 8, "An attempt to create a too big geometry - legal but suspicious");
  if (mode == GEOMETRY_OR_MESH && geometrySize > LIMIT) {
    A_WARN(8, "A tentaive attempt to create a too big geometry - legal but suspicious");
    mode = MESH_ONLY;
  }
  if (mode == MESH_ONLY && meshSize > LIMIT)
    return A_FAIL(ERR_TOO_LARGE, 8, "An attempt to create a too big polymesh - legal but suspicious");
  return ERR_SUCCESS;
}

namespace {

// Takes the sets one after the other. Nothing is handed out before all went well.
class ShapeBuild {
 public:
  ShapeBuild(TessShapeFactory::Mode mode, Arr<Arr<TessFaceDesc>> const& faceSets, AString const& logName, int logLevel)
      : m_mode(mode),
        m_faceSets(faceSets),
        m_logName(logName),
        m_logLevel(logLevel),
        m_geometry(new Geometry(TessEpsCntrl(0)), &m_generator) {
    initShapeBuildLog(m_log, logLevel > 0 ? faceSets.size() : 0);
  }

  // Any error ends the build.
  Err addFaceSet(int index, Arr<TessellatedBuildIssue>& issues) {
    Arr<TessFaceDesc> const& stored = m_faceSets[index];
    m_log.m_inputFaces += stored.size();
    ShellBuildLog* const log = m_logLevel > 0 ? getShellBuildLog(m_log, index) : nullptr;

    Arr<TessFaceDesc> faceSet = stored;
    Owner<PolymeshData> mesh;
    bool hasInvalidData = false, isSolid = true;
    int builtFaceCount = 0;
    Err const result = buildFaceSet(m_mode, faceSet, index, m_geometry, mesh, m_materialCounts, hasInvalidData, isSolid,
                                    builtFaceCount, &issues, log);
    keepMetIssues(issues, index);

    bool const becameMesh = !result && m_mode == TessShapeFactory::GEOMETRY_OR_MESH && mesh;
    if (result || becameMesh)
      logFaceSetResult(m_logName, m_mode, result, index, stored, hasInvalidData, isSolid, builtFaceCount);
    if (result == ERR_BAD_ARGUMENTS)
      return A_FAIL(result, 8, "Abused by bad arguments - or suffering from drastically incomplete implementation");
    if (result == ERR_TOPOLOGY) return A_FAIL(result, 8, "Cannot resolve coincidence of vertices");

    m_hasInvalidData |= hasInvalidData;
    m_areSolidsExpected &= isSolid;
    if (result == ERR_CANCELLED) {
      if (log) log->m_wasAborted = true;
      return result;
    }
    if (result) {
      if (log) log->m_failed = true;
      return A_FAIL(ERR_FAILURE, 8, "Failure of used geom utilities or of factory's own logic");
    }
    if (m_mode == TessShapeFactory::SOLIDS_ONLY && (hasInvalidData || !m_areSolidsExpected || mesh))
      return A_FAIL(ERR_FAILURE, 8, "Need to fix the inner logic. A trivial fix");
    if (mesh) addMesh(std::move(mesh));
    return ERR_SUCCESS;
  }

  Err finishGeometry() { return turnCavityWallsBack(m_geometry.ptr()); }

  void handOver(OwnerArr<GNode>& nodes) {
    if (m_geometry->getNumActiveFaces() > 0 && isGeometrySound()) {
      m_geometry->setCurGeomGenerator(nullptr);
      nodes.append(m_geometry.relinquish());
    }
    if (!m_mesh) return;
    if (!checkPolymeshData(*m_mesh)) return A_WARN(8, "Invalid topology data - skipping it");
    int degenerateCount;
    Owner<GPolyMesh> mesh = makePolyMesh(*m_mesh, degenerateCount);
    mesh->m_materialId = getMostFrequentMaterial();
    nodes.append(mesh.release());
  }

  void writeLog(AString const& logFileName) {
    if (m_logLevel == 0) return;
    m_log.m_isSolid = m_areSolidsExpected;
    m_log.m_invalidData = m_hasInvalidData;
    dumpShapeBuildLog(m_log, m_logName, logFileName, m_logLevel);
  }

  bool hasInvalidData() const { return m_hasInvalidData; }
  bool areSolidsExpected() const { return m_areSolidsExpected; }

 private:
  static void keepMetIssues(Arr<TessellatedBuildIssue>& issues, int faceSetIndex) {
    int kept = 0;
    for (TessellatedBuildIssue const& issue : issues) {
      if (issue.getNumberEncountered() <= 0) continue;
      issues[kept] = issue;
      issues[kept++].setFaceSetIndex(faceSetIndex);
    }
    issues.resize(kept);
  }

  void addMesh(Owner<PolymeshData> mesh) {
    if (m_mesh)
      absorbPolymeshData(*m_mesh, *mesh, /*compress=*/false);
    else
      m_mesh = std::move(mesh);
  }

  bool isGeometrySound() {
    if (!TessDebugModes::withDebugValidation.isSet() && !TessDebugModes::withDebugValidationAndChopping.isSet())
      return true;
    return validateBuiltGeometry(m_geometry, m_faceSets, m_areSolidsExpected, m_logLevel > 0 ? &m_log : nullptr);
  }

  // The lowest id of those with as many faces.
  ElementId getMostFrequentMaterial() const {
    ElementId best;
    int highestCount = 0;
    for (auto const& [material, count] : m_materialCounts) {
      if (count <= highestCount) continue;
      best = material;
      highestCount = count;
    }
    return best;
  }

  TessShapeFactory::Mode const m_mode;
  Arr<Arr<TessFaceDesc>> const& m_faceSets;
  AString const& m_logName;
  int const m_logLevel;
  ShapeBuildLog m_log;
  LocalGeomGenerator m_generator;
  GeometryOwner m_geometry;
  Owner<PolymeshData> m_mesh;
  MaterialCounts m_materialCounts;
  bool m_hasInvalidData = false, m_areSolidsExpected = true;
};

}

Err TessShapeFactory::build(Mode mode, OwnerArr<GNode>& nodes, bool& hasInvalidData, bool& areSolidsExpected,
                            Arr<Arr<TessellatedBuildIssue>>& issues, AString const* logName,
                            AString const* logFileName) const {
  ++ShapeBuildLog::s_buildCounter;
  issues = Arr<Arr<TessellatedBuildIssue>>(m_faceSets.size());
  if (!TessDebugModes::ignoreMemoryLimits.isSet())
    if (Err const err = checkOutputSize(mode)) return err;
  nodes.clear();
  hasInvalidData = false;
  areSolidsExpected = true;
  if (mode < SOLIDS_ONLY || mode > MESH_ONLY) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Unsupported mode");
  if (TessDebugModes::skipAll.isSet()) return ERR_SUCCESS;
  if (m_faceSets.empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Face sets are missing");

  ShapeBuild shape(mode, m_faceSets, logName ? *logName : m_logName, TessDebugModes::getLogLevel());
  Err err = ERR_SUCCESS;
  for (int i = 0; i < m_faceSets.size() && !err; ++i) err = shape.addFaceSet(i, issues[i]);
  if (!err) err = shape.finishGeometry();
  hasInvalidData = shape.hasInvalidData();
  areSolidsExpected = shape.areSolidsExpected();
  if (err) return err;
  shape.handOver(nodes);
  shape.writeLog(logFileName ? *logFileName : m_logFileName);
  return ERR_SUCCESS;
}
