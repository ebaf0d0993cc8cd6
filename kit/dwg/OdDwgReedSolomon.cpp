#include "kit/dwg/OdDwgReedSolomon.h"

#include <cstring>

// A word is the polynomial whose lowest power stands first. Read the other way round, the roots of
// the generator are the negative powers of the field's base; so is everything here.

const OdDwgReedSolomon& OdDwgReedSolomon::system() {
  static const OdDwgReedSolomon code(0x169, 16);
  return code;
}

const OdDwgReedSolomon& OdDwgReedSolomon::data() {
  static const OdDwgReedSolomon code(0x11D, 4);
  return code;
}

OdDwgReedSolomon::OdDwgReedSolomon(unsigned polynomial, unsigned checks) : checks_(checks) {
  unsigned v = 1;
  for (unsigned i = 0; i < 255; ++i) {
    power_[i] = power_[i + 255] = uint8_t(v);
    log_[v] = uint8_t(i);
    v <<= 1;
    if (v & 0x100) v ^= polynomial;
  }
  generator_[0] = 1;
  for (unsigned i = 1; i <= checks; ++i)
    for (unsigned k = i; k > 0; --k) generator_[k] ^= multiply(generator_[k - 1], power_[255 - i]);
}

void OdDwgReedSolomon::encode(uint8_t* word) const {
  uint8_t rest[16] = {};
  for (unsigned i = 0; i < dataSize(); ++i) {
    const uint8_t factor = word[i] ^ rest[0];
    for (unsigned k = 0; k + 1 < checks_; ++k)
      rest[k] = rest[k + 1] ^ multiply(factor, generator_[k + 1]);
    rest[checks_ - 1] = multiply(factor, generator_[checks_]);
  }
  std::memcpy(word + dataSize(), rest, checks_);
}

bool OdDwgReedSolomon::correct(uint8_t* word) const {
  // Syndromes: the word's values at the generator's roots.
  uint8_t syndromes[16];
  const auto measure = [&] {
    bool sound = true;
    for (unsigned i = 0; i < checks_; ++i) {
      uint8_t v = 0;
      for (unsigned k = 0; k < kWord; ++k) v = multiply(v, power_[254 - i]) ^ word[k];
      syndromes[i] = v;
      sound &= !v;
    }
    return sound;
  };
  if (measure()) return true;

  // The shortest recurrence of the syndromes is the error locator (Berlekamp and Massey).
  uint8_t locator[17] = {1}, before[17] = {1};
  unsigned errors = 0, gap = 1;
  uint8_t lastDifference = 1;
  for (unsigned n = 0; n < checks_; ++n, ++gap) {
    uint8_t difference = syndromes[n];
    for (unsigned i = 1; i <= errors; ++i) difference ^= multiply(locator[i], syndromes[n - i]);
    if (!difference) continue;
    uint8_t saved[17];
    std::memcpy(saved, locator, sizeof saved);
    const uint8_t factor = multiply(difference, inverse(lastDifference));
    for (unsigned i = gap; i <= checks_; ++i) locator[i] ^= multiply(factor, before[i - gap]);
    if (2 * errors <= n) {
      errors = n + 1 - errors;
      std::memcpy(before, saved, sizeof before);
      lastDifference = difference;
      gap = 0;
    }
  }
  if (2 * errors > checks_) return false;

  // Roots of the locator are the places; the values follow from the syndromes (Forney).
  uint8_t values[16] = {};
  for (unsigned i = 0; i < checks_; ++i)
    for (unsigned k = 0; k <= i && k <= errors; ++k)
      values[i] ^= multiply(locator[k], syndromes[i - k]);
  unsigned found = 0;
  for (unsigned place = 0; place < kWord; ++place) {
    const uint8_t back = power_[254 - place];
    uint8_t at = 0, slope = 0, value = 0, step = 1;
    for (unsigned i = 0; i <= errors; ++i) {
      const uint8_t term = multiply(locator[i], step);
      at ^= term;
      if (i & 1) slope ^= term;
      step = multiply(step, back);
    }
    if (at || !slope) continue;
    step = 1;
    for (unsigned i = 0; i < errors; ++i, step = multiply(step, back))
      value ^= multiply(values[i], step);
    word[place] ^= multiply(multiply(value, back), inverse(slope));
    ++found;
  }
  return found == errors && measure();
}
