#include "Triangulation/delaunay/SiteSorter.h"

#include <algorithm>
#include <limits>
#include <numeric>

// Puts each site into the bucket of its place in the whole range, then sorts the buckets.
void SiteSorter::sort(std::span<Site> sites, int axis) {
  constexpr int SITES_IN_BUCKET = 8;
  auto const [first, last] = std::minmax_element(
      sites.begin(), sites.end(), [axis](Site const& a, Site const& b) { return a.point[axis] < b.point[axis]; });
  double const low = first->point[axis], extent = last->point[axis] - low;
  int const bucketCount = 1 + static_cast<int>(sites.size()) / SITES_IN_BUCKET;
  double const scale = std::min((bucketCount - 0.5) / extent, std::numeric_limits<double>::max());
  auto const getBucket = [&](Site const& site) { return static_cast<int>((site.point[axis] - low) * scale); };

  m_ends.assign(bucketCount + 1, 0);
  for (Site const& site : sites) ++m_ends[getBucket(site) + 1];
  std::partial_sum(m_ends.begin(), m_ends.end(), m_ends.begin());
  m_unsorted.assign(sites.begin(), sites.end());
  for (Site const& site : m_unsorted) sites[m_ends[getBucket(site)]++] = site;

  int begin = 0;
  for (int i = 0; i < bucketCount; ++i) {
    std::sort(sites.begin() + begin, sites.begin() + m_ends[i],
              [axis](Site const& a, Site const& b) { return isBefore(a.point.data(), b.point.data(), axis); });
    begin = m_ends[i];
  }
}
