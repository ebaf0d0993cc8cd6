/*
 * Checks the search for real roots between 0 and 1 on polynomials whose roots are known, many of
 * them built as products of (x - root). Coefficients go from the lowest power up, so {-1, 4} is 4x
 * - 1 with the root 0.25. Roots come in ascending order, a double one once, and the zero
 * polynomial has none.
 */
#include "proxies/Polynomial.h"

#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::ElementsAre;

TEST(Polynomial, rootsInInterval) {
  const auto from = [](std::initializer_list<double> roots) {
    Polynomial p{1};
    for (double r : roots) p = p * Polynomial{-r, 1};
    return p;
  };
  const struct {
    const char* what;
    Polynomial polynomial;
    std::vector<double> roots;
  } cases[] = {
      {"none", Polynomial{1, 0, 1}, {}},
      {"constant", Polynomial{3}, {}},
      {"zero throughout", Polynomial{0, 0, 0}, {}},
      {"linear", Polynomial{-1, 4}, {0.25}},
      {"leading zeros", Polynomial{-1, 4, 0, 0}, {0.25}},
      {"outside", from({-0.5, 1.5}), {}},
      {"both ends", from({0, 1}), {0, 1}},
      {"touching", from({0.3, 0.3}), {0.3}},
      {"nearly touching", from({0.3, 0.3}) + Polynomial{1e-9}, {0.3}},
      {"nearly reaching the end", from({1 + 1e-9}), {1}},
      {"quartic", from({0.2, 0.2, 0.5, 0.9}), {0.2, 0.5, 0.9}},
      {"degree 9",
       from({0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9}),
       {0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9}},
  };
  for (const auto& c : cases) {
    // The tolerance grows with the coefficients. (x - 0.3)^2 + 1e-9 never reaches zero, but its
    // lowest value is below 1e-8 and so counts as a root.
    const std::vector<double> roots =
        c.polynomial.rootsInInterval(0, 1, 1e-8 * c.polynomial.largestCoefficient());
    ASSERT_EQ(roots.size(), c.roots.size()) << c.what;
    for (size_t i = 0; i < roots.size(); ++i) EXPECT_NEAR(roots[i], c.roots[i], 1e-8) << c.what;
  }
}
