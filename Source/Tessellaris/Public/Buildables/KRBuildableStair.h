/*
 * Holds the shape of a stair as class defaults that Blueprint subclasses fill in; none is marked
 * SaveGame or Replicated, so each machine takes them from the class.
 */
#pragma once

#include "Buildables/KRBuildableFactoryBuilding.h"
#include "KRBuildableStair.generated.h"

/** The way that a stair turns. */
UENUM( BlueprintType )
enum class EBuildableStairDirection : uint8
{
	EBSD_Right,
	EBSD_Left,
	EBSD_Straight,
};

/** A flight of stairs. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableStair : public AKRBuildableFactoryBuilding
{
	GENERATED_BODY()

public:
	AKRBuildableStair( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Stair" )
	EBuildableStairDirection mStairDirection = EBuildableStairDirection::EBSD_Right;

	/* Height and size stay 0 until a subclass sets them, whereas the direction already defaults to
	   a right turn. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Stair" )
	float mHeight = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Stair" )
	float mSize = 0.f;
};
