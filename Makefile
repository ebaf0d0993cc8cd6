# Each installs what is missing and builds first.
.PHONY: demo test sanitize fuzz

demo:
	cmake/build.sh kelmo
	./kelmo examples/house.dxf

test:
	cmake/build.sh all
	cd build && ctest -j"$$(nproc)" --output-on-failure

# The same tests with address and undefined behaviour sanitizers.
sanitize:
	PRESET=sanitize cmake/build.sh all
	cd build-sanitize && ctest -j"$$(nproc)" --output-on-failure

# All readers of untrusted files, side by side: no crash, no hang, no more than 1 GB.
SECONDS ?=
fuzz:
	PRESET=fuzz cmake/build.sh fuzzers
	ls build-fuzz/bin | sed s/fuzz_// | xargs -P"$$(nproc)" -I{} fuzz/run.sh {} $(SECONDS)
