#include "topology/faces/FaceContainmentCurveCacheInfo.h"

#include "topology/edges/EdgeProjectPntCurveCacheInfo.h"

using Records = crs::Map<Edge const*, EdgeProjectPntCurveCacheInfo>;

FaceContainmentCurveCacheInfo::FaceContainmentCurveCacheInfo() = default;
FaceContainmentCurveCacheInfo::FaceContainmentCurveCacheInfo(FaceContainmentCurveCacheInfo const& other)
    : m_records(other.m_records ? new Records(*other.m_records) : nullptr) {}
FaceContainmentCurveCacheInfo::FaceContainmentCurveCacheInfo(FaceContainmentCurveCacheInfo&&) noexcept = default;
FaceContainmentCurveCacheInfo::~FaceContainmentCurveCacheInfo() = default;

FaceContainmentCurveCacheInfo& FaceContainmentCurveCacheInfo::operator=(FaceContainmentCurveCacheInfo const& other) {
  return *this = FaceContainmentCurveCacheInfo(other);
}
FaceContainmentCurveCacheInfo& FaceContainmentCurveCacheInfo::operator=(FaceContainmentCurveCacheInfo&&) noexcept =
    default;

void FaceContainmentCurveCacheInfo::clear() {
  if (m_records) m_records->clear();
}

EdgeProjectPntCurveCacheInfo& FaceContainmentCurveCacheInfo::getRecord(Edge const* edge) {
  if (!m_records) m_records.reset(new Records);
  return (*m_records)[edge];
}
