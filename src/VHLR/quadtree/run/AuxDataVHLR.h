// The description of a view that the host hands to the quad-tree engine.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/draw/DrawTypes.h"
#include "pictor/draw/GDrawProvider.h"
#include "pictor/draw/LocalSilhouetteManager.h"
#include "pictor/nodes/GInstance.h"

// The host's, only passed on.
class ADocument;
class TavLinkInstanceToElemIdSet;

class DrawFilter;
class GFace;
class RetouchTable;

// Names ending in FW give write access, for the host to fill. Crop planes are pairs: a point, and a normal to the side that
// is kept. In a perspective view the last pair is the near plane.
class AuxDataVHLR {
 public:
  // Gives a representation a view direction and a cut-plane origin of its own. False: it has none.
  using InitFilterData = bool (*)(DBView const* view, GRep const* rep, double* dir, double* origin);

  // Takes filterData and sampleInstInfo, of which neither may be null. The symbol arrays stay the host's: results of
  // symbols go there.
  AuxDataVHLR(ADocument* document, ViewType vt, double scale, GFilterTestData* filterData, bool perspective,
              bool underlayReflected, DBView const* view, Arr<DrawFilter const*> const& filters,
              StyleSettings const* styles, OwnerArr<GRep>* symbols, Arr<ElementId>* symbolIds,
              InstInfoBase* sampleInstInfo, RetouchTable const* retouch, InitFilterData initFilterDataForGRep,
              ElementId localSilhouetteId);
  ~AuxDataVHLR();
  AuxDataVHLR(AuxDataVHLR const&) = delete;
  AuxDataVHLR& operator=(AuxDataVHLR const&) = delete;

  ADocument* getADoc() const { return m_document; }
  DBView const* getDBView() const { return m_dbView; }
  ViewType getVt() const { return m_viewType; }
  double getViewScale() const { return m_viewScale; }
  bool isPerspective() const { return m_isPerspective; }
  bool getReflected() const { return m_reflected; }
  bool getUnderlayIsReflectedInView() const { return m_underlayReflected; }
  StyleSettings const* getStyleSettings() const { return m_styleSettings; }
  RetouchTable const* getRetouchTable() const;  // must be there
  LocalSilhouetteManager& getLocalSilhouetteManager() { return m_localSilhouettes; }
  LocalSilhouetteManager const& getLocalSilhouetteManager() const { return m_localSilhouettes; }
  GDrawProvider* getDrawProvider() const { return m_drawProvider.get(); }  // may be null
  void setDrawProvider(GDrawProvider* provider) { m_drawProvider = provider; }
  InitFilterData getInitGFilterTestDataForGRep() const { return m_initFilterData; }

  // --- What is seen

  Arr<GRep*> const& getGReps() const { return m_reps; }
  Arr<GRep*>& getGRepsFW() { return m_reps; }  // not owned
  Arr<SiftLayer> const& getSiftLayers() const { return m_layers; }
  Arr<SiftLayer>& getSiftLayersFW() { return m_layers; }  // one a representation
  crs::Set<ElementId> const& getHavingInstancesSet() const { return m_havingInstances; }
  crs::Set<ElementId>& getHavingInstancesSetFW() { return m_havingInstances; }
  crs::Map<ElementId, GRep*> const& getHostIdToGRepMap() const { return m_repsByHostId; }
  crs::Map<ElementId, GRep*>& getHostIdToGRepMapFW() { return m_repsByHostId; }
  OwnerArr<GRep>* getSymbols() const { return m_symbols; }
  Arr<ElementId>* getSymbolIds() const { return m_symbolIds; }
  InstInfoBase& getSampleInstInfo() const { return *m_sampleInstInfo; }
  static TavLinkInstanceToElemIdSet* getVisibleElements() { return m_pVisibleElements; }
  static void setVisibleElements(TavLinkInstanceToElemIdSet* elements) { m_pVisibleElements = elements; }

  // --- What is left out

  Arr<DrawFilter const*> const& getDrawFilters() const { return m_drawFilters; }
  bool isExcluded(GNode const* node) const;
  bool isFillingExcluded(GFace const* face) const;  // also true of a face without a filling

  Arr<double[3]>& getCropPlanesFW() { return m_cropPlanes; }                        // of the model
  Arr<double[3]> const& getComputedCropPlanes() const { return m_viewCropPlanes; }  // in view coordinates
  void computeClipDists(Trf const& trf);                                            // computes the latter by trf
  bool getNearClipPlane(double* point, double* normal) const;                       // false in a parallel view

  // --- The view direction

  double const* getDir() const { return m_dir; }
  void setDir(double const* dir) { m_dir = dir; }
  double const* getCutPlaneOrigin() const { return m_cutPlaneOrigin; }
  void setCutPlaneOrigin(double const* origin) { m_cutPlaneOrigin = origin; }
  void transformViewDir(Trf const& t);  // the filter data don't follow
  void store(double* dir, double* origin) const;
  void restore(double const* dir, double const* origin);  // also in the filter data

  GFilterTestData* getGFilterTestData() const { return m_filterData.get(); }
  void setGFilterTestData(GFilterTestData* data);  // takes the data, and the direction from them
  GFilterTestData* relinquishGFilterTestData() { return m_filterData.release(); }
  GFilterTestData* updateAndGetGFilterTestData();  // with the direction of this record

  // Lets a linked model be seen like the host's.
  void assignCollectedData(AuxDataVHLR const& other);

 private:
  void loadViewDir();

  ViewType m_viewType;
  double m_viewScale;
  XYZ m_dir, m_cutPlaneOrigin;
  Owner<GFilterTestData> m_filterData;
  bool m_isPerspective, m_underlayReflected, m_reflected = false;
  Arr<double[3]> m_cropPlanes, m_viewCropPlanes;
  DBView const* m_dbView;
  Arr<DrawFilter const*> m_drawFilters;
  StyleSettings const* m_styleSettings;
  OwnerArr<GRep>* m_symbols;
  Arr<ElementId>* m_symbolIds;
  Owner<InstInfoBase> m_sampleInstInfo;
  ADocument* m_document;
  RefPtr<GDrawProvider> m_drawProvider;
  RetouchTable const* m_retouchTable;
  crs::Set<ElementId> m_havingInstances;
  crs::Map<ElementId, GRep*> m_repsByHostId;
  Arr<GRep*> m_reps;
  Arr<SiftLayer> m_layers;
  InitFilterData m_initFilterData;
  LocalSilhouetteManager m_localSilhouettes;
  static TavLinkInstanceToElemIdSet* m_pVisibleElements;
};
