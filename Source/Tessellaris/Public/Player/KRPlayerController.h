#pragma once

#include "Player/KRPlayerControllerBase.h"
#include "KRPlayerController.generated.h"

class AKRCharacterBase;
class UKRRemoteCallObject;

/** The controller of one player, and the owner of all through which his requests reach the server. */
UCLASS()
class TESSELLARIS_API AKRPlayerController : public AKRPlayerControllerBase
{
	GENERATED_BODY()

public:
	/** The controller's object of the class, made if there is none. On the server. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	UKRRemoteCallObject* RegisterRemoteCallObjectClass( TSubclassOf<UKRRemoteCallObject> inClass );

	/** The first object of the class or of one derived from it, or null. On a client they arrive from the server. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	UKRRemoteCallObject* GetRemoteCallObjectOfClass( TSubclassOf<UKRRemoteCallObject> inClass ) const;
	template<class T> T* GetRemoteCallObjectOfClass() const { return static_cast<T*>( GetRemoteCallObjectOfClass( T::StaticClass() ) ); }

	/** The body that the player walks in, or null. */
	UFUNCTION( BlueprintPure, Category = "Character" )
	AKRCharacterBase* GetControlledCharacter() const;

	/** Gives the player a new body, unless the start of the player is about to do so. */
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Respawn" )
	void Server_Respawn();

	UFUNCTION( BlueprintPure, Category = "Respawn" )
	bool IsRespawning() const { return mIsRespawning; }

	void SetPawn( APawn* newPawn ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

private:
	UPROPERTY( Replicated )
	TArray<TObjectPtr<UKRRemoteCallObject>> mRemoteCallObjects;

	UPROPERTY( Replicated )
	bool mIsRespawning = false; // from the wish for a body until there is one
};
