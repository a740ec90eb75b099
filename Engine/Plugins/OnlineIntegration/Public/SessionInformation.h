#pragma once

#include "Online/CoreOnline.h"
#include "UObject/Object.h"
#include "SessionInformation.generated.h"

class APlayerState;

/** An online session as its service knows it. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API USessionInformation : public UObject
{
	GENERATED_BODY()

public:
	/** Members are kept by their account id, so a player stays a member when another player state takes his place. */
	void AddSessionMember(APlayerState* PlayerState);
	void RemoveSessionMember(APlayerState* PlayerState);
	const TArray<UE::Online::FAccountId>& GetSessionMembers() const { return Members; }

	/** Opens the session to new members, or closes it. Only the flag is kept: nobody is turned away. */
	void ApplyAllowNewMembers(bool bInAllowNewMembers) { bAllowNewMembers = bInAllowNewMembers; }
	bool GetAllowNewMembers() const { return bAllowNewMembers; }

private:
	bool bAllowNewMembers = true;
	TArray<UE::Online::FAccountId> Members;
};
