#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRConstructDisqualifier.generated.h"

/** A reason why something cannot be built or dismantled. Each reason is a subclass, read through its default object. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRConstructDisqualifier : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the text that the player is shown. For a null class, logs and returns "N/A". */
	UFUNCTION( BlueprintPure, Category = "Disqualifier" )
	static FText GetDisqualifyingText( TSubclassOf<UKRConstructDisqualifier> inClass );

	/** Returns whether the reason is shown, but treated leniently by holograms. For a null class, logs and returns false. */
	UFUNCTION( BlueprintPure, Category = "Disqualifier" )
	static bool GetIsSoftDisqualifier( TSubclassOf<UKRConstructDisqualifier> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Disqualifier" )
	FText mDisqfualifyingText;

	UPROPERTY( EditDefaultsOnly, Category = "Disqualifier" )
	bool mIsSoftDisqualifier = false;
};

/** The two pipe connectors carry different fluids. */
UCLASS()
class TESSELLARIS_API UKRCDPipeFluidTypeMismatch : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDPipeFluidTypeMismatch() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "PipeFluidTypeMismatch", "These pipes carry different fluids." ); }
};

/** The building must stand on a resource node. */
UCLASS()
class TESSELLARIS_API UKRCDNeedsResourceNode : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDNeedsResourceNode() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "NeedsResourceNode", "This must be built on a resource node." ); }
};
