#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRRemoteCallObject.generated.h"

class AKRBuildable;
class AKRCharacterPlayer;
class AKRGameMode;
class AKRGameState;
class AKRPlayerController;

/**
 * Carries a player's remote calls to the server for actors that the player does not own.
 * 
 * Each area of the game that needs such calls declares them in a subclass. Every player controller owns one object of each subclass, and a call runs
 * on the matching object at the other end of the connection.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRRemoteCallObject : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the object of class T that the world's first player controller owns, or null. On a client, that is the local player's. */
	template<class T> static T* GetOfFirstPlayer( const UWorld* world ) { return static_cast<T*>( GetOfFirstPlayer( world, T::StaticClass() ) ); }
	static UKRRemoteCallObject* GetOfFirstPlayer( const UWorld* world, UClass* inClass );

	UFUNCTION( BlueprintPure, Category = "Remote Call Object" )
	AKRPlayerController* GetOwnerPlayerController() const;

	UFUNCTION( BlueprintPure, Category = "Remote Call Object" )
	AKRCharacterPlayer* GetOwnerPlayerCharacter() const;

	UFUNCTION( BlueprintPure, Category = "Remote Call Object" )
	AKRGameState* GetGameState() const;

	/** Returns whether the players of this game mode get an object of this class. Called on the default object. */
	virtual bool ShouldRegisterRemoteCallObject( const AKRGameMode* GameMode ) const;

	bool IsSupportedForNetworking() const override { return true; }
	UWorld* GetWorld() const override;
	int32 GetFunctionCallspace( UFunction* Function, FFrame* Stack ) override;
	bool CallRemoteFunction( UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack ) override;
	FPrimaryAssetId GetPrimaryAssetId() const override;

protected:
	/**
	 * Returns whether a server call may act on a building that a client names. IsValid is not enough: a client can also name a class default
	 * object, or a building that is dismantled and only waits for its effect to end.
	 */
	static bool IsInPlay( const AKRBuildable* buildable );
};
