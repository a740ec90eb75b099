#pragma once

#include "Hologram/KRFactoryHologram.h"

#include "KRStackableStorageHologram.generated.h"

class AKRBuildableStorage;

/** The preview of a storage container. Aimed at the upper part of another container, it stands on top of that one. */
UCLASS()
class TESSELLARIS_API AKRStackableStorageHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	/** On another container, the hologram turns only by half turns. */
	int32 GetRotationStep() const override;
	void PostConstructMessageDeserialization() override;

private:
	bool CanStackOn( const AKRBuildableStorage& storage ) const;
	bool IsStacked() const;
	void ClearFeet();

	/** Copied from the container's class. A container without one does not stack. */
	float mStackingHeight = 400.f;
};
