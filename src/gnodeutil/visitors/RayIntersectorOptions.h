// What a RayIntersector looks for.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class DrawProviderBundle;
class RayIntersectorResults;

// The intersector itself heeds only minParam, checkFaceRegions, ignoreUseTransparentFlagHack and ignoreTaglessFaces. The
// rest is for those that hosts derive from it. Setters return the object, so that calls chain. Nothing pointed to is owned.
class RayIntersectorOptions {
 public:
  using Self = RayIntersectorOptions;

  // RayIntersector starts from this value, and once it has results it uses their parameter
  // instead.
  double minParam() const { return m_minParam; }
  Self& minParam(double param) { return set(m_minParam, param); }  // only hits above it count

  // An element, or one of a linked model with the links that lead to it. An index out of range gives no element.
  ElementId onlyThisElement(int i) const { return getId(m_onlyThisElements, i); }
  // Replaces the whole list, including one set by onlyThisForeignElement. Afterwards index 0 gives
  // the id and index 1 an ElementId().
  Self& onlyThisElement(ElementId id) { return set(m_onlyThisElements, makeList(id)); }
  // The indices follow the order of the given list: with three ids, index 2 gives the last one and
  // index 3 an ElementId().
  Self& onlyThisForeignElement(Arr<ElementId> const& ids) { return set(m_onlyThisElements, ids); }
  ElementId elementBeingHidden(int i) const { return getId(m_elementsBeingHidden, i); }
  Self& elementBeingHidden(ElementId id) { return set(m_elementsBeingHidden, makeList(id)); }
  Self& foreignElementBeingHidden(Arr<ElementId> const& ids) { return set(m_elementsBeingHidden, ids); }
  crs::Set<ElementId> const* ignoreElements() const { return m_ignoreElements; }
  // Only the pointer is kept, so the set must live as long as these options are in use.
  Self& ignoreElements(crs::Set<ElementId> const* ids) { return set(m_ignoreElements, ids); }

  DrawProviderBundle* drawProviderBundle() const { return m_drawProviderBundle; }
  Self& setDrawProviderBundle(DrawProviderBundle* bundle) { return set(m_drawProviderBundle, bundle); }
  RayIntersectorResults* outputModelAuxResults() const { return m_modelAuxResults; }
  Self& outputModelAuxResults(RayIntersectorResults* results) { return set(m_modelAuxResults, results); }
  RayIntersectorResults* outputUnderlayResults() const { return m_underlayResults; }
  Self& outputUnderlayResults(RayIntersectorResults* results) { return set(m_underlayResults, results); }

  bool skipTransparentFaces() const { return m_skipTransparentFaces; }
  // This alone does not make RayIntersector test for transparency; its own skipTransparentFaces
  // method turns that on.
  Self& skipTransparentFaces(bool v) { return set(m_skipTransparentFaces, v); }
  bool checkFaceRegions() const { return m_checkFaceRegions; }
  // When set, the nodes below a face are walked before the face's own hits are judged.
  Self& checkFaceRegions(bool v) { return set(m_checkFaceRegions, v); }
  bool modelGRepsOnly() const { return m_modelGRepsOnly; }
  Self& modelGRepsOnly(bool v) { return set(m_modelGRepsOnly, v); }
  bool ignoreUseTransparentFlagHack() const { return m_ignoreUseTransparentFlagHack; }
  // When set, faces marked GF_TRANSPARENT can be hit. Those marked GF_TRANSPARENT_SURFACE are
  // still passed.
  Self& ignoreUseTransparentFlagHack(bool v) { return set(m_ignoreUseTransparentFlagHack, v); }
  bool ignoreElementsWithDirtyViewRecs() const { return m_ignoreElementsWithDirtyViewRecs; }
  Self& ignoreElementsWithDirtyViewRecs(bool v) { return set(m_ignoreElementsWithDirtyViewRecs, v); }
  bool allowWireframeView() const { return m_allowWireframeView; }
  Self& allowWireframeView(bool v) { return set(m_allowWireframeView, v); }
  bool ignoreOriginalsOfParts() const { return m_ignoreOriginalsOfParts; }
  Self& ignoreOriginalsOfParts(bool v) { return set(m_ignoreOriginalsOfParts, v); }
  bool ignoreTaglessFaces() const { return m_ignoreTaglessFaces; }
  // When set, faces whose tag is -1 are passed.
  Self& ignoreTaglessFaces(bool v) { return set(m_ignoreTaglessFaces, v); }

 private:
  // T is deduced from both arguments, so a setter must take exactly the type of its member; an int
  // for a double member would not compile.
  template <class T>
  Self& set(T& member, T const& value) {
    member = value;
    return *this;
  }
  // The bounds check lets callers ask for further indices without knowing how long the list is.
  static ElementId getId(Arr<ElementId> const& ids, int i) { return i >= 0 && i < ids.size() ? ids[i] : ElementId(); }
  static Arr<ElementId> makeList(ElementId id) {
    Arr<ElementId> ids;
    ids.append(id);
    return ids;
  }

  // The same value as in fresh RayIntersectorResults, so with the default minimum their reset
  // leaves the results as they are.
  double m_minParam = -UNSET_DOUBLE;
  // A single element is held as a list of one, which getId reads in the same way as a path through
  // links.
  Arr<ElementId> m_onlyThisElements, m_elementsBeingHidden;
  crs::Set<ElementId> const* m_ignoreElements = nullptr;
  DrawProviderBundle* m_drawProviderBundle = nullptr;
  RayIntersectorResults* m_modelAuxResults = nullptr;
  RayIntersectorResults* m_underlayResults = nullptr;
  bool m_skipTransparentFaces = false;
  bool m_checkFaceRegions = false;
  bool m_modelGRepsOnly = false;
  bool m_ignoreUseTransparentFlagHack = false;
  bool m_ignoreElementsWithDirtyViewRecs = false;
  bool m_allowWireframeView = false;
  bool m_ignoreOriginalsOfParts = false;
  bool m_ignoreTaglessFaces = false;
};
