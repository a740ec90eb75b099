#pragma once

#include "Buildables/KRBuildableResourceExtractor.h"
#include "KRBuildableWaterPump.generated.h"

/** An extractor that floats on a water volume. Water cannot be occupied, so any number of pumps may share one volume. */
UCLASS()
class TESSELLARIS_API AKRBuildableWaterPump : public AKRBuildableResourceExtractor
{
	GENERATED_BODY()

public:
	float GetMinimumDepthForPlacement() const { return mMinimumDepthForPlacement; }
	const FVector& GetDepthTraceOriginOffset() const { return mDepthTraceOriginOffset; }

protected:
	/** Searches straight down, to a little below the minimum depth, and logs the outcome. */
	AActor* TryFindMissingResource() override;

	/** How deep the water below the pump must be. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	float mMinimumDepthForPlacement = 0.f;

	/** Where traces for the water start, in the pump's local space. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	FVector mDepthTraceOriginOffset = FVector::ZeroVector;
};
