#pragma once

#include "CoreMinimal.h"
#include "Engine/DeveloperSettings.h"
#include "KRPlayerSettings.generated.h"

/** The colours that identify a player to the others. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPlayerColorData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor PingColor = FLinearColor( 0.f, 0.f, 0.f, 0.f );

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor NametagColor = FLinearColor( 0.f, 0.f, 0.f, 0.f );

	friend bool operator==( const FPlayerColorData& A, const FPlayerColorData& B ) { return A.PingColor == B.PingColor && A.NametagColor == B.NametagColor; }
};

/** Project settings that apply to every player. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Player Settings") )
class TESSELLARIS_API UKRPlayerSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** The player colours, in the order in which they are handed out. */
	UPROPERTY( config, EditAnywhere, Category = "Color" )
	TArray<FPlayerColorData> mPlayerColors;

	// The slots that a player has before any are unlocked.
	UPROPERTY( config, EditAnywhere, Category = "Inventory" )
	int32 mDefaultPlayerInventorySlots = 0;

	UPROPERTY( config, EditAnywhere, Category = "Inventory" )
	int32 mDefaultArmEquipmentSlots = 0;

	UPROPERTY( config, EditAnywhere, Category = "Inventory" )
	int32 mDefaultUploadSlots = 0;
};
