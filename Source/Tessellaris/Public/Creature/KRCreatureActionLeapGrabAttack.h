#pragma once

#include "Creature/KRCreatureActionLeapAttack.h"
#include "KRCreatureActionLeapGrabAttack.generated.h"

/** A leap that seizes the characters that it hits in the air, and carries them until the creature lands. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionLeapGrabAttack : public UKRCreatureActionLeapAttack
{
	GENERATED_BODY()

public:
	void CleanupAction_Implementation( bool success ) override;

protected:
	void ProcessHit_Implementation( AKRCharacterBase* character, const FHitResult& hitResult ) override;
	/** Drops the captives before the slam, which can hit them. */
	void OnCreatureLanded_Implementation( const FHitResult& hitResult ) override;
	void OnHitCharacterCleared_Implementation( AKRCharacterBase* character ) override;

	UFUNCTION()
	void OnGrabbedCharacterDied( AActor* actor );

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRCharacterBase>> mGrabbedCharacters;

	UPROPERTY( EditAnywhere, Category = "Leap" )
	int32 mMaxGrabTargets = 1;

private:
	void GrabCharacter( AKRCharacterBase* character );
	void DetachCharacter( AKRCharacterBase* character );
	void ReleaseCharacter( AKRCharacterBase* character );
	void ReleaseAllCharacters();
};
