// The pivots and samples of a mesh generator run. Each run draws the same ones.
#pragma once

class MeshRandom {
 public:
  // From 0 up to but without `count`.
  int choose(int count) {
    constexpr int MODULUS = 714025;
    m_seed = (m_seed * 1366 + 150889) % MODULUS;
    return m_seed / (MODULUS / count + 1);
  }

 private:
  int m_seed = 1;
};
