// Which rules divide a region by creases, so that geometry made under older rules comes out the same again.
#pragma once

class AutoCreasingVersion {
 public:
  AutoCreasingVersion() = default;
  explicit AutoCreasingVersion(int version) { setVersion(version); }

  int getVersion() const { return m_version; }
  void setVersion(int version);  // an unknown one becomes the most recent
  void setToMostRecentVersion() { m_version = MOST_RECENT; }

 private:
  static constexpr int MOST_RECENT = 1;
  int m_version = MOST_RECENT;  // 0: the triangulation isn't perturbed
};
