/*
 * Creates and aims ammunition for creature actions and works out where their shots leave the body.
 */
#include "Creature/KRCreatureMagazine.h"

#include "AI/KRAction.h"
#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRCreature.h"
#include "Equipment/KRAmmoType.h"
#include "KRLogCategories.h"

bool KRCreatureMagazine::Prepare( UKRAction& action, TSubclassOf<UKRAmmoType> ammoType, APawn* pawn, AActor* target, TObjectPtr<UKRAmmoType>& out_magazine )
{
	if( !ammoType )
	{
		UE_LOG( LogAction, Error, TEXT( "%s - %s - Action does not have a valid ammo type." ), *GetNameSafe( pawn ), *action.GetName() );
		return false;
	}
	if( const AKRCreature* const Creature = Cast<AKRCreature>( pawn ) )
	{
		Creature->GetMesh()->VisibilityBasedAnimTickOption = EVisibilityBasedAnimTickOption::AlwaysTickPoseAndRefreshBones;
	}
	// True with no new ammunition is normal for a client or an action already initialized;
	// out_magazine then keeps its value. The mesh setting above applies even so.
	if( action.HasBeenInitialized() || !IsValid( pawn ) || !pawn->HasAuthority() )
	{
		return true;
	}
	out_magazine = NewObject<UKRAmmoType>( &action, ammoType );
	if( !IsValid( out_magazine ) )
	{
		return false;
	}
	out_magazine->InitializeAmmoType( nullptr, true );
	out_magazine->SetAmmoTarget( target );
	out_magazine->SetAmmoInstigator( pawn );
	return true;
}

FVector KRCreatureMagazine::GetMuzzleLocation( const AKRCreature& creature, FName socketName, const FVector& localOffset )
{
	const FVector Location = socketName.IsNone() ? creature.GetActorLocation() : creature.GetMesh()->GetSocketLocation( socketName );
	// Only the offset turns with the creature: at a yaw of 90 degrees, an offset of 100 forward
	// moves the muzzle 100 along world Y.
	return Location + creature.GetActorRotation().RotateVector( localOffset );
}
