// Walks the nodes of a representation and makes the engine's objects from them.
#pragma once

#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/quadtree/run/ViewRegistryVHLR.h"
#include "pictor/draw/GArray.h"
#include "pictor/draw/RetouchTable.h"

class VHLRProgressIndicator;

class GRepCollectorVHLR {
 public:
  // Rebuilding numbers the objects of a copy exactly like those of its original. Stripping makes nothing, but deletes the
  // nodes that the view excludes.
  enum Mode : int { MODE_BUILD = 0, MODE_REBUILD = 1, MODE_STRIP = 2, MODE_IDS = 3 };

  // The whole walk happens here. All pointers but the registry, the root and the view may be null. Linked models add
  // holders of their own. Instances go to `nested`, and also to `pending`, for the caller to process; without that they are
  // passed over, like linked models.
  GRepCollectorVHLR(ViewRegistryVHLR* registry, GRep* root, OwnerArr<HolderVHLR>* holders, Trf const* viewTrf,
                    GInstanceVHLR* owner, GInstanceVHLR* context, bool retouched, Pick const& pick,
                    OwnerArr<LineVHLR>* lines, OwnerArr<FaceVHLR>* faces, OwnerArr<GInstanceVHLR>* nested,
                    Arr<ElementId>* ids, AuxDataVHLR* view, Mode mode, Arr<GInstanceVHLR*>* pending,
                    VHLRProgressIndicator* progress);

 private:
  void collectGroup(GNode* node);
  void collectSubNode(GNode* node, GGroup* group, Arr<GNode*>& detached);
  void collectTag(GGTag* tag, Arr<GNode*>& detached);
  void collectVisible(GNode* node, GGroup* group, Arr<GNode*>& detached);
  bool isMarked(GNode const* node) const;
  bool makesObjects(GNode const* node);  // notes the tag of the node, if tags are wanted

  // For one kind of nodes each.
  void collectGCurve(GCurve* curve, GGroup* group);
  void collectGPolyLine(GPolyLine* polyline, GGroup* group);
  void collectGPolyMesh(GPolyMesh* mesh);
  void collectGInstance(GInstance* instance);
  void collectGArray(GArray* array);
  void collectLink(GTavLink* link);
  void collectGeometry(Geometry* geom);
  void collectFace(GFace* face, Geometry* geom, bool isRegionBase);
  void collectEdges(FaceFaceVHLR& face);
  void collectEdge(FaceFaceVHLR& face, Edge* edge, bool isSeam);

  bool expandsInstance(GInstance const& instance) const;
  void addNested(Owner<GInstanceVHLR> record);
  template <class T, class Base>
  T* add(Owner<T> object, OwnerArr<Base>& objects, uint32_t flags = 0);
  RetouchTableRec const* findRetouchRecord(GNode const* node, RetouchTableKey::PickPart part);
  template <class MakeLine>
  void collectRetouchSegments(RetouchTableRec const& record, uint32_t currentStyleFlag, MakeLine const& makeLine);

  ViewRegistryVHLR* m_registry;
  OwnerArr<HolderVHLR>* m_holders;
  Trf const* m_viewTrf;
  GInstanceVHLR *m_owner, *m_context;
  bool m_retouched, m_isMarked;  // the second: the provider's mark where the walk is
  Pick m_pick;                   // the tags on the way there
  OwnerArr<LineVHLR>* m_lines;
  OwnerArr<FaceVHLR>* m_faces;
  OwnerArr<GInstanceVHLR>* m_nested;
  Arr<ElementId>* m_ids;
  AuxDataVHLR* m_view;
  Mode m_mode;
  Arr<GInstanceVHLR*>* m_pending;
  VHLRProgressIndicator* m_progress;
  crs::Map<Face const*, FaceFaceVHLR*> m_faceMap;  // gives edges their neighbour faces
};
