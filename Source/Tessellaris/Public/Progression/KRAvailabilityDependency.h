#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRAvailabilityDependency.generated.h"

class AKRPlayerState;

/**
 * A condition that content places in a schematic, a research tree or a message.
 *
 * It can be asked in three scopes. A class answers the scopes that it is about, and the others count as met. Some classes answer none: they are kinds of
 * triggers, which the story subsystem recognises by their class. Dependencies keep no state and are for the game thread.
 */
UCLASS( Abstract, Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRAvailabilityDependency : public UObject
{
	GENERATED_BODY()

public:
	/** Asks about the state that all players of the context's world share. */
	virtual bool AreDependenciesMet( UObject* context ) const { return true; }
	/** Asks about the state of one player, who may be null. */
	virtual bool ArePlayerSpecificDependenciesMet( const AKRPlayerState* playerState ) const { return true; }
	/** Asks about what the interface of this machine has shown. */
	virtual bool AreLocalDependenciesMet( UObject* context ) const { return true; }
};
