/*
 * Copies the objects of a processed instance, with its nested records and engine-made nodes, into
 * another record. The nested records come first, then all lines and faces are cloned, and only
 * then are the clones linked to each other, because a line or face may refer to any face in the
 * list. Until that last step the clones still point to the originals, and the maps from original
 * to copy depend on this.
 */
#include "VHLR/quadtree/run/SymbolCopies.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/NodeTools.h"
#include "pictor/nodes/brep/GFace.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

namespace {

// What stands for each original in the copy.
using RecordCopies = crs::Map<GInstanceVHLR const*, GInstanceVHLR*>;
using FaceCopies = crs::Map<FaceVHLR const*, FaceVHLR*>;

struct ObjectsOfRecord {
  Arr<LineVHLR*> m_lines;
  Arr<FaceVHLR*> m_faces;
};

RecordCopies copyNestedRecords(GInstanceVHLR const& processed, GInstanceVHLR& record,
                               OwnerArr<GInstanceVHLR> const& instances, OwnerArr<GInstanceVHLR>& newInstances) {
  RecordCopies copies;
  copies[&processed] = &record;
  Trf move;
  // Leads from the place of the processed instance to that of the record. If they are shifted by
  // 10 and 30, a nested instance at 12 comes to 32.
  Trf::concatTrf(record.getTrf(), processed.getInverseTrf(), &move);
  // The list may already hold records of earlier calls, which must keep their parents.
  int const first = newInstances.size();
  for (int i = 0; i < instances.size(); ++i) {
    Owner<GInstanceVHLR> copy(new GInstanceVHLR(*instances[i]));
    Trf trf;
    Trf::concatTrf(move, copy->getTrf(), &trf);
    copy->setTrf(trf);
    copies[instances[i]] = copy.get();
    newInstances.append(std::move(copy));
  }
  // A pass of its own, since a parent may stand behind its children in the list. Children of the
  // processed instance itself find the record, which was entered first.
  for (int i = first; i < newInstances.size(); ++i) {
    auto const parent = copies.find(newInstances[i]->m_parent);
    A_REQUIRE(parent != copies.end(), copies);
    newInstances[i]->m_parent = parent->second;
  }
  return copies;
}

FaceVHLR* findCopy(FaceCopies const& copies, FaceVHLR const* face, char const* warning) {
  auto const found = copies.find(face);
  // A face that wasn't copied gives a warning and null, so the copy doesn't go on pointing to an
  // original.
  return found != copies.end() ? found->second : A_FAIL(nullptr, 8, "%s", warning);
}

void linkToCopies(LineVHLR& line, FaceCopies const& copies) {
  if (line.m_ownerFace)
    line.m_ownerFace = findCopy(copies, line.m_ownerFace, "The invalid face pointer was found for OwnerFace.");
  if (FaceVHLR const* const face = line.getNeighbourFace())
    line.setNeighbourFace(findCopy(copies, face, "The invalid face pointer was found for OwnerFace2."));
}

void linkToCopies(FaceVHLR& face, FaceCopies const& copies) {
  if (FaceVHLR const* const base = face.getBaseFace())
    face.setBaseFace(findCopy(copies, base, "The invalid face pointer was found for OwnerFace."));
}

}

void copyObjectsIntoInstance(GInstanceVHLR const& processed, GInstanceVHLR& record, OwnerArr<LineVHLR> const& lines,
                             OwnerArr<FaceVHLR> const& faces, OwnerArr<GInstanceVHLR> const& instances,
                             OwnerArr<LineVHLR>& newLines, OwnerArr<FaceVHLR>& newFaces,
                             OwnerArr<GInstanceVHLR>& newInstances) {
  RecordCopies const records = copyNestedRecords(processed, record, instances, newInstances);
  // Sorted by the original record, as the nodes are copied record by record.
  crs::Map<GInstanceVHLR const*, ObjectsOfRecord> objectsOf;
  FaceCopies faceCopies;
  for (int i = 0; i < lines.size(); ++i) {
    newLines.append(lines[i]->clone());
    objectsOf[lines[i]->m_instance].m_lines.append(newLines[newLines.size() - 1]);
  }
  for (int i = 0; i < faces.size(); ++i) {
    newFaces.append(faces[i]->clone());
    FaceVHLR* const copy = newFaces[newFaces.size() - 1];
    objectsOf[faces[i]->m_instance].m_faces.append(copy);
    faceCopies[faces[i]] = copy;
  }
  for (auto const& [source, objects] : objectsOf) {
    auto const found = records.find(source);
    A_REQUIRE(found != records.end());
    GInstanceVHLR* const target = found->second;
    // The clones still hold the original nodes here, by which their copies are found.
    initTempGroup(*target, *source, objects.m_lines, objects.m_faces);
    for (LineVHLR* line : objects.m_lines) {
      line->m_instance = target;
      linkToCopies(*line, faceCopies);
    }
    for (FaceVHLR* face : objects.m_faces) {
      face->m_instance = target;
      linkToCopies(*face, faceCopies);
    }
  }
  record.m_numLines = processed.m_numLines;
  record.m_numFaces = processed.m_numFaces;
  record.m_viewDir = processed.m_viewDir;
  record.m_cutPlaneOrigin = processed.m_cutPlaneOrigin;
  record.setFlag(processed.m_flags & GInstanceVHLR::HAS_TAGS);  // else one that shows nothing but tags would be empty
}

namespace {

struct NodeCopy {
  GNode *m_node, *m_parent;
};
using NodeCopies = crs::Map<GNode const*, NodeCopy>;

// Only objects made by the engine have nodes among those copied; the others go on sharing the
// nodes of the original.
template <class Object>
void bindToCopies(Arr<Object*> const& objects, NodeCopies const& copies) {
  for (Object* object : objects) {
    if (!object->hasFlag(ObjectBaseVHLR::ENGINE_MADE)) continue;
    auto const found = copies.find(object->getGNode());
    if (found != copies.end())
      object->setNodes(found->second.m_node, found->second.m_parent);
    else
      A_WARN(8, "Error in function initTempGroup has happened.");
  }
}

NodeCopies copyOutputGroup(GInstanceVHLR& target, GGroup& group) {
  target.m_outputGroup.reset(copyObject(&group, {}));
  NodeCopies copies;
  // Originals and copies are matched by position, which relies on the copy keeping the order of
  // the group.
  for (int i = 0; i < group.numSubNodes(); ++i)
    copies[group.getSubNode(i)] = {target.m_outputGroup->getSubNode(i), target.m_outputGroup.get()};
  return copies;
}

// The new work geometries stay filed under the same original geometry as the old ones, so that
// paths to it serve both records.
NodeCopies copyWorkGeometries(GInstanceVHLR& target, GInstanceVHLR const& source) {
  NodeCopies copies;
  for (auto const& [geom, work] : source.m_workGeometryOf) {
    Geometry* const copy = copyObject(work, {});
    target.m_workGeometries.append(copy);
    target.m_workGeometryOf[geom] = copy;
    GFaceIter face(work), faceCopy(copy);
    // Both iterators advance in step, which pairs each face with its copy. The geometry copied
    // becomes the parent of the face.
    for (; !face.isDone() && !faceCopy.isDone(); face.increment(), faceCopy.increment())
      if (face.current()) copies[face.current()] = {faceCopy.current(), copy};
  }
  return copies;
}

}

// Lines are bound to nodes of the output group, faces to those of the work geometries. A source
// without either leaves the target as it was.
void initTempGroup(GInstanceVHLR& target, GInstanceVHLR const& source, Arr<LineVHLR*> const& lines,
                   Arr<FaceVHLR*> const& faces) {
  if (source.m_outputGroup) bindToCopies(lines, copyOutputGroup(target, *source.m_outputGroup));
  if (!source.m_workGeometryOf.empty()) bindToCopies(faces, copyWorkGeometries(target, source));
}
