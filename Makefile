# Each installs what is missing and builds first.
.PHONY: demo test sanitize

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
