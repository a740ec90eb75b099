#pragma once

#include "HAL/CriticalSection.h"

/** Holds a lock until the end of the scope, or until Unlock. */
template<typename MutexType> class TScopeLock
{
public:
	explicit TScopeLock(MutexType* InMutex)
		: Mutex(InMutex)
	{
		Mutex->Lock();
	}
	explicit TScopeLock(MutexType& InMutex)
		: TScopeLock(&InMutex)
	{}
	~TScopeLock() { Unlock(); }
	TScopeLock(const TScopeLock&) = delete;
	TScopeLock& operator=(const TScopeLock&) = delete;

	void Unlock()
	{
		if (Mutex)
		{
			Mutex->Unlock();
			Mutex = nullptr;
		}
	}

private:
	MutexType* Mutex;
};

using FScopeLock = TScopeLock<FCriticalSection>;

/** Gives a held lock back for the length of the scope. */
class FScopeUnlock
{
public:
	explicit FScopeUnlock(FCriticalSection* InMutex)
		: Mutex(InMutex)
	{
		if (Mutex)
		{
			Mutex->Unlock();
		}
	}
	~FScopeUnlock()
	{
		if (Mutex)
		{
			Mutex->Lock();
		}
	}
	FScopeUnlock(const FScopeUnlock&) = delete;
	FScopeUnlock& operator=(const FScopeUnlock&) = delete;

private:
	FCriticalSection* Mutex;
};
