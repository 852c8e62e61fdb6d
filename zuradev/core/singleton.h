#pragma once

#include <memory>
#include <utility>

// Base of a service of which the engine has one:  class SyntaxManager : public Singleton<SyntaxManager>
// It is installed on the main thread before other threads use it, and is not destroyed when the program ends.
// Code that may run before the engine has started asks alive() first.
template <class Service>
class Singleton
{
public:
    static void startup() { startup(std::make_unique<Service>()); }
    static void startup(std::unique_ptr<Service> service) { s_singletonInstance = service.release(); }

    static bool alive() { return s_singletonInstance != nullptr; }
    static Service* instance() { return s_singletonInstance; }

    // The service that was installed is not destroyed: the caller keeps it, to switch back.
    static void switchInstance(Service* service) { s_singletonInstance = service; }

    // Already while the service is being destroyed, it no longer counts as alive.
    static void shutdown() { delete std::exchange(s_singletonInstance, nullptr); }

    Singleton(const Singleton&) = delete;
    Singleton& operator=(const Singleton&) = delete;

protected:
    Singleton() = default;
    ~Singleton() = default;

private:
    static inline Service* s_singletonInstance = nullptr;
};
