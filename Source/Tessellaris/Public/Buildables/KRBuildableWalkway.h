#pragma once

#include "Buildables/KRBuildableFactoryBuilding.h"
#include "Buildables/KRFoundationSide.h"
#include "KRBuildableWalkway.generated.h"

/** A piece of a narrow path. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableWalkway : public AKRBuildableFactoryBuilding
{
	GENERATED_BODY()

public:
	AKRBuildableWalkway( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Walkway" )
	float mSize = 200.f;

	/** How much the walkway rises along its length. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Walkway" )
	float mElevation = 0.f;

	/** The sides that other pieces cannot snap to. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Walkway" )
	FFoundationSideSelectionFlags mDisableSnapOn;
};

/** A walkway without a mesh component, for classes that are drawn through their instance data. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableWalkwayLightweight : public AKRBuildableWalkway
{
	GENERATED_BODY()

public:
	AKRBuildableWalkwayLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};
