// Boxes of node trees, copying and finding nodes.
#pragma once

#include "basalt/Archive.h"
#include "pictor/nodes/GFace.h"

class GOutliner {
 public:
  explicit GOutliner(GView const* view = nullptr, void const* options = nullptr, int = 0);  // every caller passes none
  void resetOutline(Outline const* start = nullptr);                                        // null: empty
  void addGNode(GNode const& node);
  void addGFaceInterior(GFace const& face);  // the bulge of the surface between the edges; planes: nothing
  Outline const& getOutline() const;
  static Err computeOutline(
      GNode const* node, Outline* out, GView const* view = nullptr,
      void const* exclusions = nullptr);  // *out always written; nothing to box: empty, ERR_FAILURE
  static Err computeAndSetBBox(GNode* node, GView const* view = nullptr,
                               void const* exclusions = nullptr);  // stores it in the node's m_box; failure clears it
 private:
  Outline m_outline;
};

struct CopyObjectOptions {};  //
template <class T>
T* copyObject(T const* node, CopyObjectOptions const&) {
  return static_cast<T*>(copyObject(static_cast<AObject const*>(node)));
}  // deep copy, Basalt's
class GNodeAttributeSetter {
 public:  // no virtual destructor: the slots start here
  virtual Err setFaceAttributes(GFace* target, GFace const* source) const = 0;
  virtual Err setEdgeAttributes(GEdge* target, GEdge const* source) const = 0;

 protected:
  ~GNodeAttributeSetter() = default;
};
class GNodeAttributeCopier : public GNodeAttributeSetter {
 public:  // style id and flags but the active bit; faces also cut type, render style, edges' visible type, filling
  Err setFaceAttributes(GFace* target, GFace const* source) const override;
  Err setEdgeAttributes(GEdge* target, GEdge const* source) const override;
};  // null: ERR_BAD_ARGUMENTS
void parseForGNodes(GNode const* root, Arr<GNode const*>* out, crs::Closure1<GNode const*, int> const& test,
                    GFilterTestData const* view, Arr<Trf>* trfs, Arr<int>* depths, Trf const* rootTrf);
