#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"

#include "KRHologramGuideline.generated.h"

UENUM( BlueprintType )
enum class EGuideLineType : uint8
{
	GLT_Default, // A line through the centre of a building.
	GLT_ConveyorBelt,
	GLT_Pipe,
};

UENUM( BlueprintType )
enum class EGuideLineConnectionType : uint8
{
	GLCT_None,
	GLCT_Input,
	GLCT_Output,
	GLCT_Any,
};

/** A line with which a hologram can line up: straight out of a free connection of a building, or through the building's centre. */
USTRUCT()
struct TESSELLARIS_API FKRHologramGuidelineData
{
	GENERATED_BODY()

	/** The building's connection, or for a centre line the building. */
	UPROPERTY()
	TObjectPtr<UObject> mGuidelineStartObject;

	/** The hologram's connection, or for a centre line the hologram. */
	UPROPERTY()
	TObjectPtr<UObject> mGuidelineEndObject;

	/** The world transform of the start object. The line runs along its X or its Y axis. */
	FTransform mGuidelineTransform;

	/** The way from the hologram's origin to its connection, in world axes. */
	FVector mConnectionOffset = FVector::ZeroVector;

	EGuideLineType mGuidelineType = EGuideLineType::GLT_Default;
	EGuideLineConnectionType mStartConnectionType = EGuideLineConnectionType::GLCT_None;
	EGuideLineConnectionType mEndConnectionType = EGuideLineConnectionType::GLCT_None;
};

/** The guideline that a hologram has chosen, if mIsValid. */
USTRUCT()
struct TESSELLARIS_API FKRHologramGuidelineSnapResult
{
	GENERATED_BODY()

	UPROPERTY()
	FKRHologramGuidelineData mGuideline;

	/** Where the hologram's origin goes. */
	FVector mSnappedLocation = FVector::ZeroVector;

	bool mIsValid = false;
};
