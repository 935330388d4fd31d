// Groups and small nodes.
#pragma once

#include "pictor/nodes/GNode.h"

class GGroup : public GNode {  // owns its sub-nodes
 public:
  GGroup();
  ~GGroup() override;
  GNodeType getGNodeType() const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  int numSubNodes() const override;
  GNode* getSubNode(int i) override;
  GNode const* getSubNode(int i) const override;
  void attachSubNode(GNode* node, int index = -1);  // -1 or numSubNodes(): at the end; else before that entry
  void attachSubNodes(Arr<GNode*> const& nodes);
  void attachSubNodes(OwnerArr<GNode>& nodes);  // at the end, in order; the second form empties its argument
  GNode* detachSubNode(GNode* node);  // the node, now the caller's; null: not a direct sub-node, nothing changed
  bool replaceSubNode(GNode* old,
                      GNode* node);  // same place; old is the caller's to delete; false: old not found, node not taken
  void deleteSubNodes();

 protected:
  GGroup(GGroup const& o);  // m_info alone, no sub-nodes
  OwnerArr<GNode> m_nodes;
};
class GRep : public GGroup {  // what one host element draws
 public:
  GRep();
  GNodeType getGNodeType() const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  virtual Owner<GRep> copy() const;  // same class, all own fields, WITHOUT sub-nodes; the deep copy is copyObject
  GBRep* getGeometry() const;        // first direct sub-node that is a GBRep; null: none
  bool getBBox(Outline* out) const;  // the box that computeAndSetBBox stored; false: none
  ElementId getElementId() const;
  void setElementId(ElementId id);  // "node id", "element id": the host's id, -1 none
  int getObjectType() const;
  void setObjectType(int type);  // 0; 2 = rays pass through
  uint32_t m_repFlags = 0;       // bit 0x2: host may add curves, symbol may be cached, accepted as output node
 protected:
  GRep(GRep const& o);
  ElementId m_elementId;
  int32_t m_objectType = 0;
};
class GElement : public GRep {
 public:
  GElement();
  GNodeType getGNodeType() const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
};
class GFilter : public GGroup {  // sub-nodes shown only in some views
 public:
  GFilter();
  GNodeType getGNodeType() const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  struct Condition {
    int32_t m_type, m_comparison;
    XYZ m_dir;
    static ARuntimeClass const* s_GetARunTimeClass();
  };
  void addDirectionCondition(
      int type, int comparison,
      double const dir[3]);  // faces give (5, 6, dir), (4, 0, plane normal), (4, 8, cylinder axis)
  void assignGConditions(GFilter const& from);
  void transformConditions(Trf const& trf);            // directions by the linear part, made unit again
  bool isGoodView(GFilterTestData const& view) const;  // all conditions hold; none: true
 private:
  Arr<Condition> m_conditions;
};
class GPoint : public GNode {
 public:
  GPoint();
  explicit GPoint(double const p[3]);
  GPoint(double x, double y, double z);
  Owner<GPoint> copy() const;  // with m_info
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  void markAsDebugPoint();
  XYZ m_pnt;
  int32_t m_size = 0;
  bool m_isDebugPoint = false;
};
class LinearInterpolationOfNormals {
 public:
  LinearInterpolationOfNormals();
  LinearInterpolationOfNormals(Arr<double> const& params, Arr<double[3]> const& normals);
  Err evaluate(double t, double normal[3])
      const;  // linear between neighbours, not made unit; outside: the end's normal; no normals: ERR_FAILURE
  static ARuntimeClass const* s_GetARunTimeClass();
  Arr<double> m_params;
  Arr<double[3]> m_normals;
};
class GCurveDisplayOffset : public GNode {
 public:
  GCurveDisplayOffset();
  ~GCurveDisplayOffset() override;
  Owner<GCurveDisplayOffset> copy() const;  // with curve and normals
  GNodeType getGNodeType() const override;
  int numSubNodes() const override;
  GNode* getSubNode(int i) override;
  GNode const* getSubNode(int i) const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  Owner<GCurve> m_curve;
  Owner<LinearInterpolationOfNormals> m_normals;
};  // both replaceable
