#pragma once

#include "GameFramework/Actor.h"
#include "KRAttentionPingActor.generated.h"

class AKRPlayerState;
class UTexture2D;

/** A spot that a player points out to all others. Every machine shows it on its map, its compass and its HUD for a few seconds. */
UCLASS( config=Engine )
class TESSELLARIS_API AKRAttentionPingActor : public AActor
{
	GENERATED_BODY()

public:
	AKRAttentionPingActor();

	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Sets the player who pinged. Call it before the spawn is finished. */
	void SetOwningPlayerState( AKRPlayerState* playerState ) { mOwningPlayerState = playerState; }
	/** Returns the player who pinged. On a client it is null until that player state has replicated. */
	UFUNCTION( BlueprintPure, Category = "Ping" )
	AKRPlayerState* GetOwningPlayerState() const { return mOwningPlayerState; }

	/** Asks content for the sound and the visual effect: on the server after the spawn, and on a client once it knows who pinged. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Ping" )
	void SpawnAttentionPingEffects();

private:
	UFUNCTION()
	void OnRep_OwningPlayerState() { SpawnAttentionPingEffects(); }
	void AddPingRepresentation();
	void ShowOnHUD();

	UPROPERTY( ReplicatedUsing=OnRep_OwningPlayerState )
	TObjectPtr<AKRPlayerState> mOwningPlayerState;

	UPROPERTY( EditDefaultsOnly, Category = "Ping" )
	TObjectPtr<UTexture2D> mCompassTexture;

	/** Seconds until the actor destroys itself. */
	UPROPERTY( EditDefaultsOnly, Category = "Ping" )
	float mLifeSpan = 10.f;

	/** Seconds for which the map and the compass show the ping. */
	UPROPERTY( EditDefaultsOnly, Category = "Ping" )
	float mActorRepresentationLifeSpan = 5.f;
};
