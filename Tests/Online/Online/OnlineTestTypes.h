/*
 * Reflected types that the online tests share. They have to be UObjects and USTRUCTs, because
 * dynamic delegates and key callbacks find their functions by name and the wire-name test walks
 * over properties.
 */
#pragma once

#include "Save/KRSaveHeader.h"
#include "UI/KRUserWidget.h"
#include "OnlineTestTypes.generated.h"

/** Records the answers to requests, as one line each. */
UCLASS()
class UAnswerRecorder : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnListed(bool bSuccess, const TArray<FSaveHeader>& InSaves)
	{
		Answers.Add(TEXT("listed ") + LexToString(bSuccess));
		/* Replaced by each listing, whereas Answers keeps growing until a test resets it. */
		Saves = InSaves;
	}
	UFUNCTION()
	void OnDeleted(bool bSuccess) { Answers.Add(TEXT("deleted ") + LexToString(bSuccess)); }
	UFUNCTION()
	void OnSaved(bool bSuccess, const FText& Error) { Answers.Add(TEXT("saved ") + LexToString(bSuccess)); }
	UFUNCTION()
	void OnNews(FText News) { Answers.Add(News.ToString()); }

	TArray<FString> Answers;
	TArray<FSaveHeader> Saves;
};

/** Properties whose names have the prefixes that the wire drops. */
USTRUCT()
struct FWireNames
{
	GENERATED_BODY()

	UPROPERTY()
	FString OutPlayerName;
	UPROPERTY()
	FString ServerID;
	UPROPERTY()
	bool bIsPaused = false;
	/* Loses two prefixes, the "b" and then the "In". */
	UPROPERTY()
	bool bInstant = false;
	UPROPERTY()
	int32 Index = 0;
	UPROPERTY()
	int32 out_count = 0;
	UPROPERTY()
	int32 Bytes = 0;
};

/** Counts the callbacks that it gets. */
UCLASS()
class UCountingWidget : public UKRUserWidget
{
	GENERATED_BODY()

public:
	/* Has to stay a UFUNCTION, since a key binding refers to it by name. */
	UFUNCTION()
	FEventReply OnHeld()
	{
		++NumHolds;
		return FEventReply(true);
	}
	void HandleFocusChange(const FWeakWidgetPath&, const FWidgetPath&, const FFocusEvent&) override { ++NumFocusChanges; }

	int32 NumHolds = 0;
	int32 NumFocusChanges = 0;
};
