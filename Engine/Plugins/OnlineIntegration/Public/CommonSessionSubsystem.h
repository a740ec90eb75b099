#pragma once

#include "CommonSessionTypes.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "CommonSessionSubsystem.generated.h"

/** Creates the sessions that a player hosts. Without an online service they are local: nobody else can find them. */
UCLASS()
class ONLINEINTEGRATION_API UCommonSessionSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	/** Returns a sequence that the caller starts, or null while the previous one has not finished. */
	USessionMigrationSequence* CreateSessionCreationSequence(const FCommonSessionCreationSettings& Settings);

private:
	/** The latest sequence, referenced here so that it survives the garbage collection of the travel. */
	UPROPERTY(Transient)
	TObjectPtr<USessionCreationSequence> Sequence;
};
