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

/** The hologram has not been validated yet. */
UCLASS()
class TESSELLARIS_API UKRCDInitializing : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDInitializing() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "Initializing", "Getting ready..." ); }
};

/** The player aims at nothing that the hologram can be placed on. */
UCLASS()
class TESSELLARIS_API UKRCDInvalidAimLocation : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDInvalidAimLocation() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "InvalidAimLocation", "Nothing can be built where you are aiming." ); }
};

/** The inventory and the central storage together lack an ingredient. */
UCLASS()
class TESSELLARIS_API UKRCDUnaffordable : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDUnaffordable() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "Unaffordable", "You lack the materials." ); }
};

/** The placement is refused, and no more precise reason fits. */
UCLASS()
class TESSELLARIS_API UKRCDInvalidPlacement : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDInvalidPlacement() { mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/BuildMode/InvalidPlacement" ); }
};

/** The floor is missing or too steep, or a leg cannot reach it. */
UCLASS()
class TESSELLARIS_API UKRCDInvalidFloor : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDInvalidFloor() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "InvalidFloor", "The ground is too steep or too far below." ); }
};

/** The building can only be built snapped to another, and has snapped to none. */
UCLASS()
class TESSELLARIS_API UKRCDMustSnap : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDMustSnap() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "MustSnap", "This must be snapped to another building." ); }
};

/** A pipe, or a hole through a floor, is longer than its class allows. */
UCLASS()
class TESSELLARIS_API UKRCDPipeTooLong : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDPipeTooLong() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "PipeTooLong", "This is too long." ); }
};

/** The building hangs on walls, and has snapped to none. */
UCLASS()
class TESSELLARIS_API UKRCDMustSnapWall : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDMustSnapWall() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "MustSnapWall", "This must be placed on a wall." ); }
};

/** The same kind of building stands at the same place. */
UCLASS()
class TESSELLARIS_API UKRCDIdenticalOverlappingBuildable : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDIdenticalOverlappingBuildable()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "IdenticalOverlappingBuildable", "The same building stands here already." );
	}
};

/** The hologram reaches into the clearance of another actor. */
UCLASS()
class TESSELLARIS_API UKRCDEncroachingClearance : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDEncroachingClearance() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "EncroachingClearance", "Something is in the way." ); }
};

/** The hologram reaches into clearance that only asks to be kept free. It can be built all the same. */
UCLASS()
class TESSELLARIS_API UKRCDEncroachingSoftClearance : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDEncroachingSoftClearance()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "EncroachingSoftClearance", "This will clip into another building." );
		mIsSoftDisqualifier = true;
	}
};

/** A player stands in the clearance. */
UCLASS()
class TESSELLARIS_API UKRCDEncroachingPlayer : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDEncroachingPlayer() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "EncroachingPlayer", "A player is in the way." ); }
};

/** A creature stands in the clearance. */
UCLASS()
class TESSELLARIS_API UKRCDEncroachingCreature : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDEncroachingCreature() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "EncroachingCreature", "A creature is in the way." ); }
};

/** A vehicle stands in the clearance. */
UCLASS()
class TESSELLARIS_API UKRCDEncroachingVehicle : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDEncroachingVehicle() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "EncroachingVehicle", "A vehicle is in the way." ); }
};

/** The hologram reaches through the bounds of a blueprint designer. */
UCLASS()
class TESSELLARIS_API UKRCDIntersectingBlueprintDesigner : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDIntersectingBlueprintDesigner()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "IntersectingBlueprintDesigner", "This sticks out of the blueprint designer." );
	}
};

/** The placement would join the inside of a blueprint designer to its outside. */
UCLASS()
class TESSELLARIS_API UKRCDDesignerWorldCommingling : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDDesignerWorldCommingling() { mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/BlueprintDesigner/CannotConnect" ); }
};

/** The building may not stand in a blueprint designer. */
UCLASS()
class TESSELLARIS_API UKRCDNotAllowedInBlueprint : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDNotAllowedInBlueprint() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "NotAllowedInBlueprint", "This cannot be part of a blueprint." ); }
};
