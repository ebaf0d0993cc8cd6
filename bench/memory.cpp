// Starts every program here with the memory setting that ./kelmo has, which makes it twice as fast.
#include <unistd.h>

#include <cstdlib>

__attribute__((constructor)) static void startLikeKelmo(int, char** argv, char**) {
  if (std::getenv("GLIBC_TUNABLES")) return;
  setenv("GLIBC_TUNABLES", "glibc.malloc.hugetlb=1", 1);
  execv("/proc/self/exe", argv);
}
