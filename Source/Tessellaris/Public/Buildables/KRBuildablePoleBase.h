#pragma once

#include "Buildables/KRBuildable.h"
#include "Resources/KRPoleDescriptor.h"
#include "KRBuildablePoleBase.generated.h"

/** The height variants of one class of poles. */
UCLASS( Blueprintable )
class TESSELLARIS_API UPoleLightweightData : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	TArray<FPoleHeightMesh> mPoleVariations;
};

/** The base of conveyor poles, pipe supports and the posts of signs. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePoleBase : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildablePoleBase( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() )
		: Super( objectInitializer )
	{}

	void PostLoad() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	bool ShouldBeConsideredForBase_Implementation() override { return false; }
	bool ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const override;

	/** Returns whether the hologram places something that players line up with poles and lifts: a pole, a pipe support or a lift. */
	static bool LinesUpWithPoles( const AKRHologram* hologram );

	bool CanStack() const { return mCanStack; }
	/** Returns the height that one stacked pole adds. */
	virtual float GetStackHeight() const { return mStackHeight; }

	/** Returns the class's variant that is nearest to the height, or an empty one if the class has none. */
	FPoleHeightMesh FindBestHeightMesh( float height ) const;
	/** Returns the class's variant of this index, or an empty one if there is none. */
	FPoleHeightMesh GetHeightMesh( int32 index ) const;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	bool mCanStack = false;

	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	float mStackHeight = 200.f;

	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	TObjectPtr<UPoleLightweightData> mPoleLightweightDataCDO;
};
