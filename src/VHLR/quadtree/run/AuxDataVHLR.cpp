/*
 * Holds what the engine knows of one view: its settings, filters, crop planes and viewing
 * direction. The direction and the cut plane origin exist twice, here and in the owned filter
 * data; they are loaded from there, may be changed here, and are written back by restore() and
 * updateAndGetGFilterTestData(). Crop planes are kept as given and, after computeClipDists(), also
 * in view coordinates.
 */
#include "VHLR/quadtree/run/AuxDataVHLR.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/Picks.h"
#include "pictor/nodes/brep/GFace.h"

static char const A_SOURCE[] = "VHLR\\VHLRutil";

TavLinkInstanceToElemIdSet* AuxDataVHLR::m_pVisibleElements = nullptr;

AuxDataVHLR::AuxDataVHLR(ADocument* document, ViewType vt, double scale, GFilterTestData* filterData, bool perspective,
                         bool underlayReflected, DBView const* view, Arr<DrawFilter const*> const& filters,
                         StyleSettings const* styles, OwnerArr<GRep>* symbols, Arr<ElementId>* symbolIds,
                         InstInfoBase* sampleInstInfo, RetouchTable const* retouch,
                         InitFilterData initFilterDataForGRep, ElementId localSilhouetteId)
    : m_viewType(vt),
      m_viewScale(scale),
      m_isPerspective(perspective),
      m_underlayReflected(underlayReflected),
      m_dbView(view),
      m_drawFilters(filters),
      m_styleSettings(styles),
      m_symbols(symbols),
      m_symbolIds(symbolIds),
      m_sampleInstInfo(sampleInstInfo),
      m_document(document),
      m_retouchTable(retouch),
      m_initFilterData(initFilterDataForGRep),
      m_localSilhouettes(true) {
  // Takes the filter data over and reads the direction from it, so it must not be null.
  setGFilterTestData(filterData);
  m_localSilhouettes.m_styleId = localSilhouetteId;
  A_REQUIRE(sampleInstInfo);
}

AuxDataVHLR::~AuxDataVHLR() = default;

RetouchTable const* AuxDataVHLR::getRetouchTable() const {
  A_REQUIRE(m_retouchTable, nullptr);
  return m_retouchTable;
}

// One filter that refuses the node is enough. Without filters nothing is excluded.
bool AuxDataVHLR::isExcluded(GNode const* node) const {
  for (DrawFilter const* filter : m_drawFilters)
    if (!filter->passes(node, m_dbView)) return true;
  return false;
}

bool AuxDataVHLR::isFillingExcluded(GFace const* face) const {
  GFilling const* const filling = face->getFilling();
  if (!filling) return true;
  // Filters judge nodes by their style, and a filling is no node.
  TemporaryValueSetter<ElementId> const style(const_cast<GFace*>(face)->m_info.m_gStyleId, filling->getFilterKey());
  return isExcluded(face);
}

void AuxDataVHLR::computeClipDists(Trf const& trf) {
  int const count = m_cropPlanes.size();
  m_viewCropPlanes.resize(count);
  for (int i = 0; i < count; ++i) {
    // Planes are stored in pairs, a point at the even index and its normal at the odd one. Points
    // take the translation, directions must not.
    if (i % 2 == 0)
      trf.transformPoint(m_cropPlanes[i], m_viewCropPlanes[i]);
    else
      trf.transformVector(m_cropPlanes[i], m_viewCropPlanes[i]);
  }
}

bool AuxDataVHLR::getNearClipPlane(double* point, double* normal) const {
  if (!m_isPerspective) return false;
  int const count = m_viewCropPlanes.size();
  A_REQUIRE(count >= 2, false);
  // The near plane is the last pair: of six entries, 4 is the point and 5 the normal. It is valid
  // only after computeClipDists(). In a parallel view the outputs stay untouched.
  std::copy_n(m_viewCropPlanes[count - 2], 3, point);
  std::copy_n(m_viewCropPlanes[count - 1], 3, normal);
  return true;
}

// Changes only the view's own values. The filter data keeps the former ones until they are written
// back.
void AuxDataVHLR::transformViewDir(Trf const& t) {
  t.transformVector(m_dir);
  t.transformPoint(m_cutPlaneOrigin);
}

void AuxDataVHLR::store(double* dir, double* origin) const {
  // Copies three doubles from the address of x, which relies on x, y and z lying next to each
  // other.
  std::copy_n(&m_dir.x, 3, dir);
  std::copy_n(&m_cutPlaneOrigin.x, 3, origin);
}

void AuxDataVHLR::restore(double const* dir, double const* origin) {
  m_dir = dir;
  m_cutPlaneOrigin = origin;
  m_filterData->setViewDir(dir, origin);
}

void AuxDataVHLR::setGFilterTestData(GFilterTestData* data) {
  m_filterData.reset(data);
  loadViewDir();
  // Only ever sets the mark: later data that is not reflected doesn't clear it.
  if (data->getReflected()) m_reflected = true;
}

GFilterTestData* AuxDataVHLR::updateAndGetGFilterTestData() {
  m_filterData->setViewDir(m_dir, m_cutPlaneOrigin);
  return m_filterData.get();
}

void AuxDataVHLR::assignCollectedData(AuxDataVHLR const& other) {
  // The direction is not taken from the other view but read again from this view's own filter
  // data, which drops any change made here since.
  loadViewDir();
  m_isPerspective = other.m_isPerspective;
  m_viewScale = other.m_viewScale;
  m_cropPlanes = other.m_cropPlanes;
  m_viewCropPlanes = other.m_viewCropPlanes;
  m_drawProvider = other.m_drawProvider;
}

void AuxDataVHLR::loadViewDir() {
  double const* const dir = m_filterData->getViewDir();
  double const* const origin = m_filterData->getCutPlaneOrigin();
  // The filter data may have no direction or origin, and then a default XYZ stands in.
  m_dir = dir ? XYZ(dir) : XYZ();
  m_cutPlaneOrigin = origin ? XYZ(origin) : XYZ();
}
