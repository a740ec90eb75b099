#pragma once

#include "Misc/Optional.h"
#include "Save/KRSaveHeader.h"
#include "Subsystems/WorldSubsystem.h"
#include "ServerSaves.generated.h"

class AKRAdminInterface;

/** The saves of the server, as a window lists them for an administrator. */
UCLASS()
class SAMPLECONTENT_API UServerSaves : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	/** Forgets the list, and asks the server for it. */
	void Request( AKRAdminInterface& adminInterface );
	/** Returns the list, once the server has sent it. */
	const TOptional<TArray<FSaveHeader>>& Get() const { return mSaves; }

	/** Lets the server save its world under a name. */
	void SaveWorld( AKRAdminInterface& adminInterface, const FString& saveName );
	/** Returns why the world could not be saved, once the server has answered. The text is empty if it is saved. */
	const TOptional<FText>& GetSaveError() const { return mSaveError; }

private:
	UFUNCTION()
	void OnListed( bool success, const TArray<FSaveHeader>& saves );

	UFUNCTION()
	void OnSaved( bool success, const FText& errorMessage );

	TOptional<TArray<FSaveHeader>> mSaves;
	TOptional<FText> mSaveError;
};
