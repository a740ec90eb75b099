#pragma once

#include "Math/Vector.h"
#include "Templates/SubclassOf.h"
#include "UObject/ObjectPtr.h"

class AActor;
class AKRCreature;
class APawn;
class UKRAction;
class UKRAmmoType;

/** The ammunition of creatures, which have no weapon. */
namespace KRCreatureMagazine
{
	/**
	 * Lets the sockets of a creature's mesh follow its pose on the server and, with authority, creates the ammunition that an action fires. Returns false
	 * with an error if the class is missing.
	 */
	bool Prepare( UKRAction& action, TSubclassOf<UKRAmmoType> ammoType, APawn* pawn, AActor* target, TObjectPtr<UKRAmmoType>& out_magazine );

	/** Returns where a socket of a creature is or, for None, where the creature is. An offset in the creature's frame is added. */
	FVector GetMuzzleLocation( const AKRCreature& creature, FName socketName, const FVector& localOffset );
}
