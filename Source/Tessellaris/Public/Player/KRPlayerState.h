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

/** What the session remembers of a player. */
UCLASS()
class TESSELLARIS_API AKRPlayerState : public APlayerState
{
	GENERATED_BODY()

public:
	const FPlayerColorData& GetPlayerColorData() const { return mPlayerColorData; }
	/** On the server. */
	void SetPlayerColorData( const FPlayerColorData& newColorData );

	const FPlayerRules& GetPlayerRules() const { return mPlayerRules; }
	/** On the server. */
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
