#pragma once

#include "Buildables/KRBuildableStair.h"
#include "Hologram/KRFactoryBuildingHologram.h"

#include "KRStairHologram.generated.h"

/** The preview of a stair. It stands on the middle of a foundation, and cannot be built unless it has snapped. */
UCLASS()
class TESSELLARIS_API AKRStairHologram : public AKRFactoryBuildingHologram
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void AdjustForGround( FVector& out_location, FRotator& out_rotation ) override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;

protected:
	/** Also asks that the two stairs face and turn the same way. */
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;
	void CheckValidPlacement() override;
	bool HasUsableSize() const override { return mHeight > 0.f && mSize > 0.f; }

private:
	// These are copied from the build class in BeginPlay.
	EBuildableStairDirection mStairDirection = EBuildableStairDirection::EBSD_Right;
	float mHeight = 0.f;
	float mSize = 0.f;
};
