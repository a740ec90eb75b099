#pragma once

#include "CoreMinimal.h"
#include "InputCoreTypes.generated.h"

/** A key of any input device, by its name. */
USTRUCT(BlueprintType)
struct ENGINE_API FKey
{
	GENERATED_BODY()

	FKey() = default;
	FKey(const FName InName)
		: KeyName(InName)
	{}
	FKey(const TCHAR* InName)
		: KeyName(InName)
	{}

	bool IsValid() const { return !KeyName.IsNone(); }
	FName GetFName() const { return KeyName; }
	FString ToString() const { return KeyName.ToString(); }

	friend bool operator==(const FKey& A, const FKey& B) { return A.KeyName == B.KeyName; }
	friend uint32 GetTypeHash(const FKey& Key) { return GetTypeHash(Key.KeyName); }

private:
	UPROPERTY(EditAnywhere, Category="Input")
	FName KeyName;
};

/** The keys that the engine knows by name. */
struct ENGINE_API EKeys
{
	static const FKey Enter;
	static const FKey Escape;
	static const FKey SpaceBar;

	/** The gamepad's buttons to accept and to go back. */
	static const FKey Virtual_Accept;
	static const FKey Virtual_Back;
};
