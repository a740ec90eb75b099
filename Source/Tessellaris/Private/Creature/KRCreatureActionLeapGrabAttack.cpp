/*
 * Extends the leap attack so that characters hit in the air are carried along in front of the
 * creature. A captive is attached to the creature's root, its own movement is switched off, and it
 * is tracked in mGrabbedCharacters. It comes free when it dies, when its hit is cleared, when the
 * creature lands or when the action is cleaned up; these ways all lead to DetachCharacter.
 */
#include "Creature/KRCreatureActionLeapGrabAttack.h"

#include "Character/KRHealthComponent.h"
#include "Components/CapsuleComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "GameFramework/CharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionLeapGrabAttack )

void UKRCreatureActionLeapGrabAttack::ProcessHit_Implementation( AKRCharacterBase* character, const FHitResult& hitResult )
{
	// Damage goes first, so that GrabCharacter can see whether the character survived it.
	Super::ProcessHit_Implementation( character, hitResult );
	GrabCharacter( character );
}

void UKRCreatureActionLeapGrabAttack::GrabCharacter( AKRCharacterBase* character )
{
	// The hit may have killed the character, or the creature.
	if( !IsValid( character ) || !character->IsAliveAndWell() || !mCreature.IsValid() || !mLeapAttackActive || mGrabbedCharacters.Num() >= mMaxGrabTargets
		|| mGrabbedCharacters.Contains( character ) )
	{
		return;
	}
	mGrabbedCharacters.Add( character );
	character->GetRootComponent()->AttachToComponent( mCreature->GetRootComponent(), FAttachmentTransformRules( EAttachmentRule::KeepWorld, false ) );
	// The offset is in the creature's space: a radius of 150 puts the captive's root 150 units
	// straight ahead of the creature's root.
	character->SetActorRelativeLocation( FVector( mLeapAttackRadius, 0.0, 0.0 ), false, nullptr, ETeleportType::TeleportPhysics );
	mCreature->GetCapsuleComponent()->IgnoreActorWhenMoving( character, true ); // It would run into its own captive.
	// Falling or walking would otherwise pull the captive away from the place it is attached to.
	character->GetCharacterMovement()->DisableMovement();
	character->GetHealthComponent()->DeathDelegate.AddUniqueDynamic( this, &UKRCreatureActionLeapGrabAttack::OnGrabbedCharacterDied );
}

void UKRCreatureActionLeapGrabAttack::DetachCharacter( AKRCharacterBase* character )
{
	if( !IsValid( character ) )
	{
		return;
	}
	// Dropped before the creature is tested, so the subscription goes even when the creature no
	// longer exists.
	character->GetHealthComponent()->DeathDelegate.RemoveDynamic( this, &UKRCreatureActionLeapGrabAttack::OnGrabbedCharacterDied );
	if( !mCreature.IsValid() )
	{
		return;
	}
	mCreature->GetCapsuleComponent()->IgnoreActorWhenMoving( character, false );
	USceneComponent* const Root = character->GetRootComponent();
	// If something else has detached the character or attached it elsewhere, its movement is left
	// as it is.
	if( Root->GetAttachParent() == mCreature->GetRootComponent() )
	{
		Root->DetachFromComponent( FDetachmentTransformRules::KeepWorldTransform );
		if( !character->IsRagdolled() )
		{
			character->GetCharacterMovement()->SetDefaultMovementMode();
		}
	}
}

void UKRCreatureActionLeapGrabAttack::ReleaseCharacter( AKRCharacterBase* character )
{
	// Several events can release the same captive; only the first finds it in the list and
	// detaches it.
	if( mGrabbedCharacters.Remove( character ) > 0 )
	{
		DetachCharacter( character );
	}
}

void UKRCreatureActionLeapGrabAttack::ReleaseAllCharacters()
{
	// Emptied before the loop, so a release that is triggered by a detachment finds nothing left
	// to do.
	const TArray<TObjectPtr<AKRCharacterBase>> Characters = MoveTemp( mGrabbedCharacters );
	mGrabbedCharacters.Empty();
	for( AKRCharacterBase* const Character : Characters )
	{
		DetachCharacter( Character );
	}
}

void UKRCreatureActionLeapGrabAttack::OnCreatureLanded_Implementation( const FHitResult& hitResult )
{
	// Captives are let go before the slam, so its knockback meets characters that can move again.
	ReleaseAllCharacters();
	Super::OnCreatureLanded_Implementation( hitResult );
}

void UKRCreatureActionLeapGrabAttack::OnHitCharacterCleared_Implementation( AKRCharacterBase* character ) { ReleaseCharacter( character ); }

void UKRCreatureActionLeapGrabAttack::OnGrabbedCharacterDied( AActor* actor ) { ReleaseCharacter( Cast<AKRCharacterBase>( actor ) ); }

void UKRCreatureActionLeapGrabAttack::CleanupAction_Implementation( bool success )
{
	Super::CleanupAction_Implementation( success );
	// The base cleanup has released captives through their cleared hits and has ended the leap,
	// which bars new grabs; this frees those no longer in the hit list.
	ReleaseAllCharacters();
}
