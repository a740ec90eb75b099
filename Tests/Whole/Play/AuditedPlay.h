#pragma once

#include "Ledger.h"
#include "PlayFixture.h"
#include "WorldFacts.h"

/** Returns the body of the player with this name, or null. */
AKRCharacterPlayer* FindBody(UWorld* World, const FString& Name);

/**
 * Plays command files over a bad line, and checks after each act that no item was lost or made, and that all machines agree.
 */
class FAuditedPlay : public FPlayFixture
{
public:
	FAuditedPlay();
	virtual ~FAuditedPlay() override;

	/** Plays an act, and then checks the server's accounts and what each client knows. */
	void PlayAct(const TCHAR* File);
	void ExpectSameWorld(UWorld* Client);
	/** Expects that nothing has logged a warning or an error. */
	static void ExpectQuiet(const FLogLines& Log);
	/** Lets all players leave, and waits until the server has noticed it. */
	void LeaveAll();

	FLedger Ledger;
};
