// What repeated tests of points against one face keep of its boundary.
#pragma once

#include "basalt/Containers.h"

class Edge;
struct EdgeProjectPntCurveCacheInfo;

// Belongs to one caller at a time and serves one face: clear it before the next. Copies have records of their own.
struct FaceContainmentCurveCacheInfo {
  FaceContainmentCurveCacheInfo();
  FaceContainmentCurveCacheInfo(FaceContainmentCurveCacheInfo const& other);
  FaceContainmentCurveCacheInfo(FaceContainmentCurveCacheInfo&& other) noexcept;
  FaceContainmentCurveCacheInfo& operator=(FaceContainmentCurveCacheInfo const& other);
  FaceContainmentCurveCacheInfo& operator=(FaceContainmentCurveCacheInfo&& other) noexcept;
  ~FaceContainmentCurveCacheInfo();

  void clear();
  // The record of an edge, made empty when it is missing. Stays in place until the cache is cleared.
  EdgeProjectPntCurveCacheInfo& getRecord(Edge const* edge);

 private:
  Owner<crs::Map<Edge const*, EdgeProjectPntCurveCacheInfo>> m_records;  // null until it is needed
};
