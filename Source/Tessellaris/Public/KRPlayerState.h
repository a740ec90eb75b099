/*
 * Carries a player's colors: the server sets them, and replication brings the new value to the
 * clients and calls the notify function there.
 */
#pragma once

#include "GameFramework/PlayerState.h"
#include "KRPlayerSettings.h"
#include "KRPlayerState.generated.h"

class AKRPlayerState;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPlayerColorDataUpdated, AKRPlayerState*, playerState );

/** What the session remembers of a player. */
UCLASS()
class TESSELLARIS_API AKRPlayerState : public APlayerState
{
	GENERATED_BODY()

public:
	const FPlayerColorData& GetPlayerColorData() const { return mPlayerColorData; }
	/** On the server. */
	void SetPlayerColorData( const FPlayerColorData& newColorData );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UPROPERTY( BlueprintAssignable, Category = "Color" )
	FOnPlayerColorDataUpdated mOnColorDataUpdated;

private:
	/* Replication finds it by name, so it must stay a UFUNCTION. */
	UFUNCTION()
	void OnRep_PlayerColorData();

	/* Needs an entry in GetLifetimeReplicatedProps, or it never reaches a client. */
	UPROPERTY( ReplicatedUsing=OnRep_PlayerColorData )
	FPlayerColorData mPlayerColorData;
};
