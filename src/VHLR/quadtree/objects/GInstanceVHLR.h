// One representation as the view shows it, or one instance placed inside a representation.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/draw/DrawTypes.h"
#include "pictor/draw/Picks.h"
#include "pictor/nodes/GGroup.h"

class AuxDataVHLR;
class GInstance;
class GSymbolVHLR;
class Geometry;
class ViewRegistryVHLR;

class GInstanceVHLRInfo {
 public:
  static constexpr uint32_t RETOUCHED = 0x2;
  static constexpr uint32_t ARRAY_COPY = 0x4;
  static constexpr uint32_t NO_LOCAL_SILHOUETTES = 0x8;
  static constexpr uint32_t HAS_TAGS = 0x10;
  // These are copied into the flags of the objects.
  static constexpr uint32_t BELOW_FOREGROUND = 0x20;  // of the detail foreground, but drawn below everything
  static constexpr uint32_t FLAGGED = 0x40;           // the provider's answer
  static constexpr uint32_t WITHIN_REPRESENTATION = 0x80;
  static constexpr uint32_t MARKED = 0x100;   // the provider's mark; objects get it from the collector
  static constexpr uint32_t SPECIAL = 0x200;  // the provider classifies the representation as 10

  // Input geometries are never changed: faces are cut in these copies, which go back into the output.
  crs::Map<Geometry const*, Geometry*> m_workGeometryOf;
  OwnerArr<Geometry> m_workGeometries;
  Owner<GGroup> m_outputGroup;      // new nodes; made for the first one
  XYZ m_viewDir, m_cutPlaneOrigin;  // in model coordinates
  uint32_t m_flags;
  Pick m_pick;
  Owner<Trf> m_arrayTrf;  // of an array's copy; null for others
  AuxDataVHLR* m_view;    // not owned, never null

  GInstanceVHLRInfo(AuxDataVHLR* view, Trf const& trf, double const* viewDir, double const* cutPlaneOrigin,
                    bool retouched, Pick const& pick);
  GInstanceVHLRInfo(GInstanceVHLRInfo const&) = delete;
  GInstanceVHLRInfo& operator=(GInstanceVHLRInfo const&) = delete;
  virtual ~GInstanceVHLRInfo();

  bool hasFlag(uint32_t mask) const { return (m_flags & mask) != 0; }
  void setFlag(uint32_t mask, bool on = true) { m_flags = on ? m_flags | mask : m_flags & ~mask; }

  // From the model to the view, without the place in the drawing order that each object has on a detail layer.
  Trf const& getTrf() const { return m_trf; }
  Trf const& getInverseTrf() const { return m_inverseTrf; }
  void setTrf(Trf const& trf);
  void setArrayTrf(Trf const& trf);

  void clearWorkData();  // work geometries and output group, once the results are written

 private:
  Trf m_trf, m_inverseTrf;
};

class GInstanceVHLR : public GInstanceVHLRInfo {
 public:
  int m_numNonEmptyDescendants = 0;  // this and the next are counted for the output
  int m_depth = 0;                   // number of ancestors
  SiftLayer m_layer;
  bool m_isEmpty = true;
  GInstance* m_instanceNode = nullptr;  // of a nested record
  Owner<GInstance> m_outputInstance;    // made for the results, until it stands in the output
  GRep* m_rep = nullptr;                // of a top-level record, and of a symbol
  GInstanceVHLR* m_parent = nullptr;
  // Where the outputs of the nested records stand in the view's array, in the order of these; -1: one that shows nothing.
  Arr<int> m_outputIndices;
  bool m_sharesOutput = false;         // another record has the same results, and has written them
  int m_numLines = 0, m_numFaces = 0;  // so many objects have got an index
  int m_depthNumber = 0;               // the place in the drawing order
  ElementId m_elementId;               // -1: none
  bool m_hostEditsEdges = false;       // the host's answer for the element

  // A nested record, with the depth number of its parent, if any.
  GInstanceVHLR(AuxDataVHLR* view, GInstance* node, SiftLayer layer, GInstanceVHLR* parent, Trf const& trf,
                double const* viewDir, double const* cutPlaneOrigin, bool retouched, Pick const& pick);
  // That of a representation.
  GInstanceVHLR(AuxDataVHLR* view, GRep* rep, int depthNumber, SiftLayer layer, ElementId elementId, Trf const& trf,
                double const* viewDir, double const* cutPlaneOrigin, bool retouched, Pick const& pick);
  // Without work data and output indices. Of the flags, RETOUCHED, ARRAY_COPY and HAS_TAGS go along. The other must not
  // have an output instance.
  GInstanceVHLR(GInstanceVHLR const& o);
  ~GInstanceVHLR() override;

  GSymbolVHLR* getSymbol() const { return m_symbol; }  // whose processed contents this record reuses, or null
  void setSymbol(GSymbolVHLR* symbol);                 // once
  GGroup* getOutputGroup() const;                      // must be there
  // That of the record or of its nearest ancestor; null, with a warning, when there is none.
  GRep* getInstanceRepresentation() const;

  // Notes whether the record is empty and how deep it lies; the ancestors of one that isn't count it.
  void setFlagAndCountAncestors(bool isEmpty);
  // Takes out of the representation what the view excludes.
  void stripExcludedNodes(ViewRegistryVHLR& registry);

 protected:
  void stripExcludedNodesOfGRep(GRep* rep, ViewRegistryVHLR& registry) const;

 private:
  GSymbolVHLR* m_symbol = nullptr;
};
