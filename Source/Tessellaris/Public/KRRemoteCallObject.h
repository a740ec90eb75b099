#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRRemoteCallObject.generated.h"

class AKRCharacterPlayer;
class AKRGameMode;
class AKRGameState;
class AKRPlayerController;

/**
 * Carries a player's requests to the server, about actors that are not his own.
 *
 * Each part of the game that needs such requests derives a class with its calls. Every player's controller owns one object
 * of each class, and the calls run on the object of the same controller at the other end.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRRemoteCallObject : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Remote Call Object" )
	AKRPlayerController* GetOwnerPlayerController() const;

	UFUNCTION( BlueprintPure, Category = "Remote Call Object" )
	AKRCharacterPlayer* GetOwnerPlayerCharacter() const;

	UFUNCTION( BlueprintPure, Category = "Remote Call Object" )
	AKRGameState* GetGameState() const;

	/** Asked on the default object: whether the players of such a game get one. */
	virtual bool ShouldRegisterRemoteCallObject( const AKRGameMode* GameMode ) const;

	bool IsSupportedForNetworking() const override { return true; }
	UWorld* GetWorld() const override;
	int32 GetFunctionCallspace( UFunction* Function, FFrame* Stack ) override;
	bool CallRemoteFunction( UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack ) override;
	FPrimaryAssetId GetPrimaryAssetId() const override;
};
