#pragma once

#include "UObject/Object.h"
#include "UObject/ObjectMacros.h"
#include "CoreNet.generated.h"

/** Called by the generated code of a network function whose arguments were refused; the connection is closed for it. */
COREUOBJECT_API void RPC_ResetLastFailedReason();
COREUOBJECT_API void RPC_ValidateFailed(const TCHAR* Reason);
/** Why the last call on this thread was refused, or null. */
COREUOBJECT_API const TCHAR* RPC_GetLastFailedReason();

/** Stands between objects and the numbers that a connection knows them by. */
UCLASS(Abstract, Transient)
class COREUOBJECT_API UPackageMap : public UObject
{
	GENERATED_BODY()

public:
	/** Writes or reads a reference. False, with a null object, if the object is not known here (yet). */
	virtual bool SerializeObject(FArchive& Ar, UClass* InClass, UObject*& Obj) { return false; }
	virtual bool SerializeName(FArchive& Ar, FName& InName);
};
