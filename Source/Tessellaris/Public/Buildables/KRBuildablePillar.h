#pragma once

#include "Buildables/KRBuildableFactoryBuilding.h"
#include "KRBuildablePillar.generated.h"

/** A pillar, or the support that one stands on. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePillar : public AKRBuildableFactoryBuilding
{
	GENERATED_BODY()

public:
	AKRBuildablePillar( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	const FVector& GetSize() const { return mSize; }
	bool IsSupport() const { return mIsSupport; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Pillar" )
	FVector mSize = FVector::ZeroVector;

	UPROPERTY( EditDefaultsOnly, Category = "Pillar" )
	bool mIsSupport = false;

	/** The swatch that unpainted pillars have in old saves. Loading replaces it with the present default. */
	UPROPERTY( EditDefaultsOnly, Category = "Pillar" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> mLegacySwatch;
};

/** A pillar that is drawn through abstract instances and has no mesh component. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePillarLightweight : public AKRBuildablePillar
{
	GENERATED_BODY()

public:
	AKRBuildablePillarLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};
