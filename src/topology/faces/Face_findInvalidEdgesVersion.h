// Which rules the search for crossing edges of a face follows.
#pragma once

class Face_findInvalidEdgesVersion {
 public:
  static Face_findInvalidEdgesVersion make(int version) { return Face_findInvalidEdgesVersion(version); }
  int getVersion() const { return m_version; }

 private:
  explicit Face_findInvalidEdgesVersion(int version) : m_version(version) {}
  int m_version;
};
