#pragma once

#include "GameFramework/Character.h"
#include "Save/KRSaveInterface.h"
#include "KRCharacterBase.generated.h"

/** The base class of player characters and creatures. */
UCLASS( Abstract )
class TESSELLARIS_API AKRCharacterBase : public ACharacter, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRCharacterBase( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void PossessedBy( AController* newController ) override;
	void UnPossessed() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns whether a controller possesses the character. Unlike the controller itself, this is known on every machine. */
	UFUNCTION( BlueprintPure, Category = "Controller" )
	bool IsPossessed() const { return mIsPossessed; }

	// TODO(Character): health. Until there is any, a character lives for as long as it exists.
	UFUNCTION( BlueprintPure, Category = "Health" )
	bool IsAliveAndWell() const { return IsValid( this ); }

private:
	UPROPERTY( Replicated )
	bool mIsPossessed = false;
};
