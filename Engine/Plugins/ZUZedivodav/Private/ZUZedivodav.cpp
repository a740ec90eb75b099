#include "ZUZedivodav.h"

#include "DJSONObject.h"
#include "Engine/World.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(ZUZedivodav)

UDJSONObject* UDJSONObject::CreateJSONObject(UWorld* World) { return World ? NewObject<UDJSONObject>(World, NAME_None, RF_Transient) : nullptr; }

UZUZedivodav* UZUZedivodav::CreateTelemetryInstance(UObject* Outer) { return NewObject<UZUZedivodav>(Outer, NAME_None, RF_Transient); }

void UZUZedivodav::DestroyTelemetryInstance()
{
	bIsRunning = false;
	MarkAsGarbage();
}

bool UZUZedivodav::SetOnlinePlatformIdentifier(const FString& Identifier)
{
	PlatformIdentifier = Identifier;
	return !Identifier.IsEmpty();
}

bool UZUZedivodav::SetOnlinePlatformUserId(const FString& UserId)
{
	PlatformUserId = UserId;
	return !UserId.IsEmpty();
}

bool UZUZedivodav::Start(const FString& GameName, const FString& Version)
{
	if (bIsRunning || GameName.IsEmpty() || Version.IsEmpty())
	{
		return false;
	}
	return bIsRunning = true;
}

void UZUZedivodav::SetStateString(const FString& Name, const FString& Value)
{
	if (bIsRunning)
	{
		States.Add(Name, Value);
	}
}

void UZUZedivodav::SubmitJSONObject(const FString& EventName, const UDJSONObject* Object)
{
	if (!bIsRunning || !Object)
	{
		return;
	}
	if (Events.Num() == MaxEvents)
	{
		Events.RemoveAt(0);
	}
	Events.Add({ EventName, Object->GetFields() });
}
