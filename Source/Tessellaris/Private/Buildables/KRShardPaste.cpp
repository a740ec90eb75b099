/*
 * Builds the pair of shard requests for a paste, and tells whether a paste must be refused.
 */
#include "Buildables/KRShardPaste.h"

#include "Character/KRCharacterPlayer.h"
#include "KRRemoteCallObject.h"

FKRShardRequests MakeShardRequests( const FKRShardRequest& overclock, const FKRShardRequest& productionBoost )
{
	FKRShardRequests Requests;
	Requests.Add( EPowerShardType::PST_Overclock, overclock );
	Requests.Add( EPowerShardType::PST_ProductionBoost, productionBoost );
	return Requests;
}

// Returns the reason for the first check that fails, or null if the paste may go ahead. The texts
// are literals, so nobody has to free them. The parameters are references: a caller has to rule
// out null pointers first.
const TCHAR* FindReasonToRefusePaste(
	const UKRRemoteCallObject& caller, const AKRBuildableFactory& machine, const AKRCharacterPlayer& player, float overclock, float productionBoost )
{
	if( &player != caller.GetOwnerPlayerCharacter() )
	{
		return TEXT( "the player is not the caller's own character" );
	}
	// A client can also name a class default object. The items of a dismantled machine have been refunded already.
	if( !machine.HasActorBegunPlay() || machine.GetIsDismantled() )
	{
		return TEXT( "the machine is not in play" );
	}
	if( !FMath::IsFinite( overclock ) || !FMath::IsFinite( productionBoost ) )
	{
		return TEXT( "a value is not finite" );
	}
	return nullptr;
}
