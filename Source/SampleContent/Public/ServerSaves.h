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

private:
	UFUNCTION()
	void OnListed( bool success, const TArray<FSaveHeader>& saves );

	TOptional<TArray<FSaveHeader>> mSaves;
};

/** An administrator's request to save the world of the server. Each request is an object, so that a late answer is not taken for that of the next one. */
UCLASS()
class SAMPLECONTENT_API UWorldSaveRequest : public UObject
{
	GENERATED_BODY()

public:
	void Send( AKRAdminInterface& adminInterface, const FString& saveName );
	/** Returns why the world could not be saved, once the server has answered. The text is empty if the world is saved. */
	const TOptional<FText>& GetError() const { return mError; }

private:
	UFUNCTION()
	void OnAnswered( bool success, const FText& errorMessage );

	TOptional<FText> mError;
};
