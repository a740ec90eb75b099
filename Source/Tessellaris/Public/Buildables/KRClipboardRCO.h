#pragma once

#include "KRRemoteCallObject.h"
#include "KRClipboardRCO.generated.h"

/** The base of the remote call objects that carry a player's paste to the server. */
UCLASS( Abstract )
class TESSELLARIS_API UKRClipboardRCO : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/** Returns the first player's object of class T, or null unless that player's pawn is a player character. */
	template<class T> static T* FindForLocalPlayer( const UWorld* world )
	{
		T* const RemoteCalls = GetOfFirstPlayer<T>( world );
		return RemoteCalls && RemoteCalls->GetPastingPlayer() ? RemoteCalls : nullptr;
	}

	/** Returns the owner's pawn if it is a player character, and otherwise null. */
	AKRCharacterPlayer* GetPastingPlayer() const;
};
