#include "CommonSessionSubsystem.h"

#include "Engine/GameInstance.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(CommonSessionSubsystem)

USessionMigrationSequence* UCommonSessionSubsystem::CreateSessionCreationSequence(const FCommonSessionCreationSettings& Settings)
{
	if (Sequence && !Sequence->IsFinished())
	{
		return nullptr;
	}
	Sequence = NewObject<USessionCreationSequence>(GetGameInstance());
	Sequence->Settings = Settings;
	return Sequence;
}
