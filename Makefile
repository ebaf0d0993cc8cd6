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
SECONDS ?= 60
fuzz:
	PRESET=fuzz cmake/build.sh fuzzers
	cd fuzz && ls ../build-fuzz/bin | sed s/fuzz_// | xargs -P"$$(nproc)" -I{} sh -c ' \
	  corpus=$$(mktemp -d) && mkdir -p seeds/{} && \
	  ../build-fuzz/bin/fuzz_{} -max_total_time=$(SECONDS) -timeout=10 -rss_limit_mb=1000 -print_final_stats=0 \
	    -verbosity=0 -artifact_prefix=../build-fuzz/{}- $$corpus seeds/{} || exit 255; rm -r $$corpus'
