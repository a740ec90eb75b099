#pragma once

#include "GameFramework/PlayerState.h"
#include "Player/KRPlayerSettings.h"
#include "KRPlayerState.generated.h"

class AKRPlayerState;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPlayerColorDataUpdated, AKRPlayerState*, playerState );

/** Rules that hold for one player. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPlayerRules
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool HasInitialized = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool NoBuildCost = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool FlightMode = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool GodMode = false;
};

/** The state that the session keeps for one player. */
UCLASS()
class TESSELLARIS_API AKRPlayerState : public APlayerState
{
	GENERATED_BODY()

public:
	const FPlayerColorData& GetPlayerColorData() const { return mPlayerColorData; }
	/** Sets the player's colours. Server only. */
	void SetPlayerColorData( const FPlayerColorData& newColorData );

	const FPlayerRules& GetPlayerRules() const { return mPlayerRules; }
	/** Sets the player's rules. Server only. */
	void SetPlayerRules( const FPlayerRules& newRules ) { mPlayerRules = newRules; }

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UPROPERTY( BlueprintAssignable, Category = "Color" )
	FOnPlayerColorDataUpdated mOnColorDataUpdated;

private:
	UFUNCTION()
	void OnRep_PlayerColorData();

	UPROPERTY( ReplicatedUsing=OnRep_PlayerColorData )
	FPlayerColorData mPlayerColorData;

	UPROPERTY( Replicated, SaveGame )
	FPlayerRules mPlayerRules;
};
