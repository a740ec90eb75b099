#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRClearanceData.generated.h"

/** How strictly a clearance box keeps other buildings out. */
UENUM( BlueprintType )
enum class EClearanceType : uint8
{
	CT_Default,
	CT_Soft,
	CT_BlockEverything,
};

/** What happens when two soft boxes overlap. */
UENUM( BlueprintType )
enum class ESoftClearanceOverlapResponse : uint8
{
	SCOR_Default,
	SCOR_IgnoreBothSoft,
};

/** The outcome of testing two clearance boxes against each other. */
UENUM( BlueprintType )
enum class EClearanceOverlapResult : uint8
{
	COR_None,
	COR_Soft,
	COR_Block,
};

/** A box of space that an actor claims for itself. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRClearanceData
{
	GENERATED_BODY()

	virtual ~FKRClearanceData() = default;

	bool IsValid() const { return ClearanceBox.IsValid != 0; }

	/** Returns the axis-aligned box around ClearanceBox in the frame of the actor. */
	FBox GetTransformedClearanceBox() const { return ClearanceBox.TransformBy( RelativeTransform ); }

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Clearance" )
	EClearanceType Type = EClearanceType::CT_Default;

	/** The box in the frame of RelativeTransform. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Clearance" )
	FBox ClearanceBox = FBox( ForceInit );

	/** The placement of the box relative to the actor. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Clearance" )
	FTransform RelativeTransform;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Clearance" )
	ESoftClearanceOverlapResponse SoftClearanceResponse = ESoftClearanceOverlapResponse::SCOR_Default;

	/** Whether holograms ignore this box when they snap. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Clearance" )
	bool ExcludeForSnapping = false;
};
