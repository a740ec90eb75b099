#pragma once

#include "Net/Core/PropertyConditions/PropertyConditions.h"
#include "Net/Core/PushModel/PushModel.h"
#include "UObject/CoreNet.h"
#include "UObject/UnrealType.h"

/** How a property is to be registered in GetLifetimeReplicatedProps. */
struct FDoRepLifetimeParams
{
	ELifetimeCondition Condition = COND_None;
	ELifetimeRepNotifyCondition RepNotifyCondition = REPNOTIFY_OnChanged;
	bool bIsPushBased = false;
};

/** Finds a replicated property. Ends the process if the class has none of this name, or if it is not marked as replicated. */
ENGINE_API FProperty* GetReplicatedProperty(const UClass* CallingClass, const UClass* PropClass, const FName& PropName);
/** Registers a property, with one entry for each element. If it is already registered, the condition must be the same. */
ENGINE_API void RegisterReplicatedLifetimeProperty(
	const FProperty* ReplicatedProperty, TArray<FLifetimeProperty>& OutLifetimeProps, const FDoRepLifetimeParams& Params);
ENGINE_API void ResetReplicatedLifetimeProperty(const UClass* ThisClass, const UClass* PropertyClass, FName PropertyName, ELifetimeCondition LifetimeCondition,
	TArray<FLifetimeProperty>& OutLifetimeProps);
ENGINE_API void DisableReplicatedLifetimeProperty(
	const UClass* ThisClass, const UClass* PropertyClass, FName PropertyName, TArray<FLifetimeProperty>& OutLifetimeProps);

#define DOREPLIFETIME_WITH_PARAMS(c, v, params) \
	RegisterReplicatedLifetimeProperty(GetReplicatedProperty(StaticClass(), c::StaticClass(), TEXT(#v)), OutLifetimeProps, params)
#define DOREPLIFETIME_WITH_PARAMS_FAST(c, v, params) DOREPLIFETIME_WITH_PARAMS(c, v, params)
#define DOREPLIFETIME(c, v) DOREPLIFETIME_WITH_PARAMS(c, v, FDoRepLifetimeParams())
#define DOREPLIFETIME_CONDITION(c, v, cond) DOREPLIFETIME_WITH_PARAMS(c, v, (FDoRepLifetimeParams{ cond }))
#define DOREPLIFETIME_CONDITION_NOTIFY(c, v, cond, rncond) DOREPLIFETIME_WITH_PARAMS(c, v, (FDoRepLifetimeParams{ cond, rncond }))

/** Changes the condition of a property in an override of GetLifetimeReplicatedProps, after the base class has registered it. */
#define RESET_REPLIFETIME_CONDITION(c, v, cond) ResetReplicatedLifetimeProperty(StaticClass(), c::StaticClass(), TEXT(#v), cond, OutLifetimeProps)
#define RESET_REPLIFETIME(c, v) RESET_REPLIFETIME_CONDITION(c, v, COND_None)
#define DISABLE_REPLICATED_PROPERTY(c, v) DisableReplicatedLifetimeProperty(StaticClass(), c::StaticClass(), TEXT(#v), OutLifetimeProps)
#define DISABLE_REPLICATED_PRIVATE_PROPERTY(c, v) DISABLE_REPLICATED_PROPERTY(c, v)

/** Sets whether a property with the condition COND_Custom replicates. Use it in PreReplication. */
#define DOREPLIFETIME_ACTIVE_OVERRIDE(c, v, active) ChangedPropertyTracker.SetCustomIsActiveOverride(this, UE_REP_INDEX_OF(c, v), active)
